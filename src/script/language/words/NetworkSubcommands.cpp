/*
 * Declares the NET words, by which scripts go online, watch for other users, and exchange messages
 * and creatures with them. The rows are split by what a word yields: commands yield nothing
 * directly, while the other two tables hold words that return an integer or a string. Each table
 * counts its numbers from 0, so a number means something only together with its table. The same
 * holds for names: LINE is both a command that connects and an integer that reports the state, and
 * PASS both sets the nickname and returns it.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;

namespace {

// The number of each row equals its position, 0 to 11, so a new word goes at the end. RUSO, UNIK
// and STAT may wait for the server, so they are commands that hand their results back through "v"
// parameters; STAT fills four of them in the order of its names. The "m" letters of WRIT say less
// than the rule does: a list or blob raises an error there, and only the help text tells the
// script writer. WHON, WHOF and WHOZ work on the register of the target agent, so the target
// matters before each of them.
constexpr CommandDescription netCommands[] = {
    {0, "LINE", "i", "state", Net,
     "Goes on or offline, connecting or disconnecting from the Zandor server.  Set to 1 to connect, 0 to disconnect.  "
     "Choose the user with @#NET: PASS@ first.  @#NET: ERRA@ is set to any error code.  While the connection is being "
     "made, this command can block for several ticks.  This command never runs in an @#INST@."},
    {1, "WHON", "s", "user", Net,
     "Add a user to the whose wanted register for the target agent.  Scripts @#User Online@ and @#User Offline@ are "
     "now called on this agent when that user goes on or offline, or indeed when the local user goes offline.  Use "
     "@#NET: WHOF@ to remove them from the register.  This command is blocking, it can take several ticks to return."},
    {2, "WHOF", "s", "user", Net,
     "Removes a user from the whose wanted register for the target agent.  See @#NET: WHON@."},
    {3, "WHOD", "", "", Net, "Dump debugging information about the whose wanted register."},
    {4, "WRIT", "ssimm", "user_id channel message_id param_1 param_2", Net,
     "Send a message to a remote machine, as specified by the user identifier.  All agents which are @#NET: HEAR@ing "
     "on the given channel will receive the message, and run the appropriate script.  If the specified user is "
     "offline, then the message is discarded.  The @#FROM@ variable of the receiving script contains the user id of "
     "the sender, as a string.  param_1 and param_2 may be an integer, float, string or agent, but not a list or blob "
     "- these cannot be sent over the network and passing one raises an error.  See also @#MESG WRIT@."},
    {5, "HEAR", "s", "channel", Net,
     "The target agent will accept ZELK messages over the network on the specified channel, and execute its scripts "
     "for them as for any message.  Use @#NET: WRIT@ to send such messages."},
    {6, "HEAD", "", "", Net, "Dump debugging information about who is @#NET: HEAR@ing on what channels."},
    {7, "PASS", "ss", "nick_name password", Net,
     "Sets the user's nickname and password.  Do this before using @#NET: LINE@ to connect.<p>If you set the @#GAME@ "
     "variable @#engine_rezazuzaz_save_passwords@ to 1, the password for each nickname is saved, so that after the "
     "first time you can give an empty password.  The nickname is stored with the world, and cleared by a new world.  "
     "Use the @#NET: PASS@ string to get it again later."},
    {8, "WHOZ", "", "", Net, "Zap the target agent's whose wanted register, removing all entries."},
    {9, "RUSO", "v", "store_result", Net,
     "Returns a random user who is online, in the variable store_result.  It is set to an empty string if you are "
     "offline, or if the server doesn't run the Tidewharf Zandor module.  You can get yourself.  The user isn't "
     "guaranteed to be still online, it is only likely.<p>This is a command and not an integer function because it "
     "blocks, like @#OVER@.  So it doesn't run in an @#INST@, and you should use @#LOCK@ if your script mustn't be "
     "interrupted meanwhile."},
    {10, "UNIK", "sv", "user_id store_result", Net,
     "Returns the specified user's screen or nick name.  Returns an empty string if there is no such user.  Offline "
     "you only get names that were asked for before.  This command can take many ticks to execute while the server is "
     "quizzed, like @#NET: RUSO@."},
    {11, "STAT", "vvvv", "time_online users_online bytes_received bytes_sent", Net,
     "Returns statistics for the current Zandor connection; all are 0 if offline.  This command can block (doesn't "
     "execute in an @#INST@).  The statistics are:<br>time_online - Time online in milliseconds<br>users_online - "
     "Number of users currently connected to the server<br>bytes_received - Bytes received by the client<br>bytes_sent "
     "- Bytes sent from the client"},
};

// Success has a different value from word to word, so the help must spell out the codes. EXPO
// returns 0 for success, but in ERRA 0 means unknown and 1 means that the connection is OK, so a
// script that takes any nonzero ERRA for a failure would be wrong. MAKE returns an integer and
// also has a "v" parameter for its report, so being in this table doesn't rule out a second
// result. It is also the one row here under Resources instead of Net, as it belongs with the PRAY
// words.
constexpr CommandDescription netIntegers[] = {
    {0, "LINE", "", "", Net, "Returns 1 if you are connected to the Zandor server, or 0 if you aren't."},
    {1, "EXPO", "ss", "chunk_type dest_user_id", Net,
     "Transwarp the target creature to the given user.  The Creature is exported to the warp out directory; this "
     "command is very similar to @#PRAY EXPO@. Return value is one of the following:<br>0 for success<br>1 if the "
     "creature, or if pregnant any of its offspring, are already on disk in some form.  This case won't happen much, "
     "if you use a special chunk name like WARP.<br>2 if the user hasn't been online in this world yet / since the "
     "user name changed, so we don't know who they are.<p>When receiving a creature, use @#NET: FROM@ to find out who "
     "sent it."},
    {2, "ULIN", "s", "user_id", Net,
     "Returns 1 if the specified user is online, or 0 if they are offline.  This is slow (i.e. has to call the server) "
     "unless the user is in the whose wanted register of any agent.  Use @#NET: WHON@ to add a user to the register."},
    {3, "MAKE", "issv", "which_journal_spot journal_name user report_destination", Resources,
     "This is very similar to @#PRAY MAKE@, only the PRAY file which is made is sent to the given user.  It arrives in "
     "their inbox, where they can read it with the PRAY commands and delete it with @#PRAY KILL@.  Use @#NET: FROM@ to "
     "find out who sent it."},
    {4, "ERRA", "", "", Net,
     "Returns an error code from the last command.  Currently @#NET: LINE@ is the only command to set it.<p>Error "
     "codes are:<br>0 - Unknown<br>1 - Connection OK<br>2 - Connection failed, you or the server are offline<br>3 - "
     "Connection failed, invalid user name/password<br>4 - Connection failed, you are already logged in elsewhere<br>5 "
     "- Connection failed, too many users for server<br>6 - Connection failed, internal error<br>7 - Connection "
     "failed, new client version required.<p>Try @#NET: RAWE@ for more detailed diagnostic codes."},
    {5, "RAWE", "", "", Net,
     "Returns an internal error code of the network client.  Only use this for display and diagnosis; for anything "
     "that your script decides by, use the documented codes of @#NET: ERRA@."},
};

// An empty string is the answer for "nothing to tell" in USER, FROM and HOST, so scripts should
// test for it before they use the text. HOST packs four fields into one string, and only the last
// may contain spaces. Split it at the first three spaces: "alpha 1234 1 Big Red Server" gives the
// host alpha, the port 1234, the id 1 and the name "Big Red Server".
constexpr CommandDescription netStrings[] = {
    {0, "USER", "", "", Net,
     "Returns the user's Zandor id, such as 1+0, or an empty string if they have never logged in with this world since "
     "they last changed user name."},
    {1, "FROM", "s", "resource_name", Net,
     "Returns the user who sent the PRAY file that contains the given resource.  It is an empty string if the file "
     "didn't arrive over the network by @#NET: MAKE@ or @#NET: EXPO@.  Unlike the \"Last Network User\" attribute in "
     "an exported creature, this can't be faked."},
    {2, "HOST", "", "", Net,
     "Returns the hostname, port, id and friendly name on that host that we are currently connected to, or empty "
     "string if offline.  The fields are space separated, although the last field (friendly name) may contain spaces."},
    {3, "PASS", "", "", Net, "Returns the currently set username, as selected with @#NET: PASS@."},
    {4, "WHAT", "", "", Net, "Always returns \"Vorel\"."},
};

}  // namespace

// The arrays above have internal linkage, so these three objects are the way to them from
// elsewhere. They must be constant-initialised, or constinit stops the build; in return no
// start-up order between sources can expose a half-made table.
constinit const WordTable theNetCommands = netCommands;
constinit const WordTable theNetIntegers = netIntegers;
constinit const WordTable theNetStrings = netStrings;
