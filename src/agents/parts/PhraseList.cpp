/*
 * Answers questions from a fixed table whose keys and replies are both kept scrambled. FindReply
 * scrambles the question in the same way, looks it up among the scrambled keys, picks one of the
 * matching entries at random and unscrambles only the text that it returns. Both directions are
 * the same substitution with the two alphabets swapped, so whatever changes an alphabet makes
 * every entry of the table unreadable. The sorted list is built from the table at the first
 * question and kept from then on.
 */
#include "agents/parts/PhraseList.h"

#include <algorithm>
#include <iterator>
#include <map>

#include "common/Characters.h"
#include "common/Random.h"

namespace {

// Position by position, one stands for the other: the last plain character for the end of the text.
constexpr std::string_view plainAlphabet =
    "+zr<T%5El}I!ki9y|gPA:c?s2Z38@S*oHjha{qQD6NmL.Rv\\XB(p;UYb[>)'/_] ,0~tC=-WnO`e$47GdJwV\"F&uKM#fx^1"
    "\n";
// An array and not a view, so that sizeof counts the terminating zero, which pairs with the line
// break at the end of the plain alphabet. No character may occur twice in either alphabet: the
// search finds the first place only, and the way back would give another character.
constexpr char cipherAlphabet[] =
    "6aJg{T@LtSxFl~/} UR]*A,!8$eO0\\\"sNzGdXo1jyi|_w7h3&.)>9<YPDuHMQ2p[b+r-=Vq?:#5c;WZEKmf(B%Cvn'Ik4^`";
// Alphabets of different lengths would make Substitute read past the end of the shorter one.
static_assert(plainAlphabet.size() == sizeof cipherAlphabet);

// Entries with the same key are alternative replies to one question. A line break scrambles to a
// zero, at which a view made from a plain literal ends, so a text with one would be cut off there.
struct Phrase {
    std::string_view key;
    std::string_view reply;
};

// Scrambled, so that nobody comes across them by looking through the program.
constexpr Phrase phrases[] = {
    {"Gctts", "Nctts[}svJ!ctkF"},
    {"Gctts", "EssK[-s[!cc[}svw"},
    {"Gctts", "#GF[x[K~K[:s-[GcdJ[}sv[As|~:Uw"},
    {"Gctts", "Ncttsw['~:K[-Gc[:c--tc!w"},
    {"G~", "N~F"},
    {"G~", "N~UGcJ[-Gd:[fGd-,"},
    {"UssK[|sJ:~:U", "x![~-,[x[Gdhc[Pcc:[v>[dtt[:~UG-w"},
    {"UssK[|sJ:~:U", "EssK[|sJ:~:UF[{Gc[Kcf[~![c4Acttc:-[-sKd}w"},
    {"UssK[:~UG-", "\\tcc>[fcttw[x[f~tt[lcc>[d:[c}c[s:[-Gc[>s:Kw"},
    {"UssK[:~UG-", "EssK[:~UG-w[=ts!c[-Gc[Ud-c[PcG~:K[}svw"},
    {"UssKP}c", "EssKP}cF[=s|c[PdAl[PcksJc[~-[Jd~:!w"},
    {"UssKP}c", "\\s[!ss:,"},
    {"fGs[dJc[}sv", "#:t}[d[tdPctw[.v-[d[>JsvK[s:cw"},
    {"fGs[dJc[}sv", "x[AsvtK[d!l[}sv[-Gc[!d|cw"},
    {"fGs[dJc[}sv", "\\s|cPsK}[fGs[JcdK![fGd-[}sv[fJ~-cw"},
    {"fGd-[~![}svJ[:d|c", "x[GdK[s:cb[Pv-[-Gc[f~:K[-ssl[~-w"},
    {"fGd-[~![}svJ[:d|c", "Evc!!w[x-[PcU~:![f~-G[d[!~tc:Acw"},
    {"Gsf[dJc[}sv", "%td-b[-Gd:l[}svw"},
    {"Gsf[dJc[}sv", "][t~--tc[!ovdJc[-sKd}w"},
    {"Gsf[dJc[}sv", ".c--cJ[!~:Ac[}sv[d!lcKw"},
    {"fGcJc[d|[~", "x:[kJs:-[sk[d[!AJcc:b[x[Pct~chcw"},
    {"fGcJc[d|[~", "NcJcw[?GcJc[ct!c,"},
    {"fGd-[-~|c[~![~-", "_d-c[c:svUG[ksJ[-cdw"},
    {"fGd-[-~|c[~![~-", "isfw[x-[~![dtfd}![:sfw"},
    {"fGd-[~![-G~!", "{G~![~![-c4-w[{Gd-[fd![d[ovc!-~s:w"},
    {"-Gd:l[}sv", "Ysv[dJc[fctAs|cw"},
    {"-Gd:l[}sv", "]:}[-~|cw[?cttb[:cdJt}[d:}[-~|cw"},
    {"-Gd:l!", "js:M-[|c:-~s:[~-w"},
    {"-Gd:l!", "x[f~tt[-ctt[-Gc[s-GcJ!w"},
    {">tcd!c", "\\~:Ac[}sv[d!l[!s[:~Act}*[:s[~Kcdw"},
    {">tcd!c", "?Gd-[d[>st~-c[h~!~-sJF"},
    {"Gct>", "Ndhc[}sv[-J~cK[d!l~:U[d[Pcc-tc,"},
    {"Gct>", "Nct>[~![s:[~-![fd}w[x-[fdtl![!tsft}w"},
    {"Gct>", "7cdK[-Gc[!~U:!w[{GcJc[~![s:c[P}[-Gc[Ud-cw"},
    {"}c!", "isw"},
    {"}c!", "x[-GsvUG-[!s[-ssw"},
    {":s", "Yc!w"},
    {":s", "]Jc[}sv[ov~-c[!vJc,"},
    {"|d}Pc", "RcJGd>!w"},
    {"|d}Pc", "=cJ-d~:t}[|d}Pcw"},
    {"fG}", ".cAdv!c[sk[-Gc[Pcc!w"},
    {"fG}", "?G}[:s-,"},
    {"fG}", "{Gd-[~![d[ts:U[!-sJ}[f~-G[d[!GsJ-[c:K~:Uw"},
    {"!~:U", "_d[td[tdw[x[s:t}[l:sf[-Gc[s:cw"},
    {"!~:U", "x[fsvtK[Jd-GcJ[Gv|w"},
    {"Kd:Ac", "x[Gdhc[:s[kcc-w"},
    {"Kd:Ac", "]k-cJ[}svw"},
    {"-ctt[|c[d[zslc", "][!:d~t[fdtl![~:-s[d[>s:Kw[x-[-dlc![d[fcclw"},
    {"-ctt[|c[d[zslc", "?G}[K~K[-Gc[tcdk[kdtt,[x-[tc-[Usw"},
    {"-ctt[|c[d[zslc", "x[l:sf[s:c[dPsv-[d[ksUb[Pv-[x[Ad:M-[!cc[-Gc[c:Kw"},
    {"-ctt[|c[d[!cAJc-", "{Gc[>s:K[~![Kcc>cJ[s:[{vc!Kd}!w"},
    {"-ctt[|c[d[!cAJc-", "{Gc[!-s:c![|shc[fGc:[:sPsK}[Asv:-![-Gc|w"},
    {"-ctt[|c[d[!-sJ}", "#:Ac[v>s:[d[-~|c[-GcJc[fd![d[-c4-[>dJ-w[x-[c:KcK[GcJcw"},
    {"-ctt[|c[d[!-sJ}", "][!ccK[kcttw[][-Jcc[!-ssK[v>w[{Gc[c:K[-ssl[d[Gv:KJcK[}cdJ!w"},
    {"~[d|[PsJcK", "=sv:-[-Gc[PtdKc![sk[UJd!!w[x[fd~-w"},
    {"~[d|[PsJcK", "Rtd:-[!s|c-G~:U[d:K[fd-AG[~-w"},
    {"~[d|[Gv:UJ}", "{Gc[PcJJ~c![s:[-Gc[tck-[dJc[-Gc[UssK[s:c!w"},
    {"~[d|[Gv:UJ}", "{Gc:[fG}[dJc[}sv[-dtl~:U[-s[d[tdPct,"},
    {"~[d|[-~JcK", "_~c[Ksf:w[{Gc[UJd!![~![!sk-w"},
    {"~[tshc[}sv", "#Gw[x[d|[dtt[tc--cJ!w"},
    {"~[tshc[}sv", "]:K[x[t~lc[}svJ[!>ctt~:Uw"},
    {"Ks[}sv[KJcd|", "#k[tdJUcJ[|dJU~:!w"},
    {"Ks[}sv[KJcd|", "#:t}[~:[PstKw"},
    {"dJc[}sv[dt~hc", "x[Gdhc[|}[|s|c:-!w"},
    {"dJc[}sv[dt~hc", "]!l[|c[dUd~:[dk-cJ[-Gc[:c4-[-~Alw"},
    {"Ad:[}sv[GcdJ[|c", "isb[Pv-[x[Ad:[JcdK[}svw"},
    {"fGd-[Ks[}sv[!cc", "][AvJ!sJ[-Gd-[fd~-!w"},
    {"fGd-[Ks[}sv[!cc", "\\s|cPsK}[f~-G[d[lc}PsdJKw"},
    {"~![~-[Jd~:~:U", "Rv-[sv-[d[Gd:K[d:K[!ccw"},
    {"~![~-[Jd~:~:U", "\\s|cfGcJcb[dtfd}!w"},
    {"~![d:}PsK}[-GcJc", "isPsK}[Pv-[v![tc--cJ!w"},
    {"~![d:}PsK}[-GcJc", "n:sAl[-f~Acw"},
    {"|dlc[~-[Jd~:", "x[d|[:s-[~:[AGdJUc[sk[AtsvK!w"},
    {"s>c:[-Gc[Ud-c", "x-[fd![:chcJ[tsAlcKw"},
    {"s>c:[-Gc[Ud-c", "\\d}[>tcd!cw"},
    {"fGd-[~![-Gc[d:!fcJ", "?Gd-[fd![-Gc[ovc!-~s:,"},
    {"fGd-[~![-Gc[d:!fcJ", "Ltchc:w[#J[|s!!w"},
    {"fGd-[~![tshc", "?dJ|b[d:K[PdK[d-[dJ~-G|c-~Aw"},
    {"|cdKsf", "Ns|cw"},
    {"|cdKsf", "EJcc:b[f~-G[d[AGd:Ac[sk[Pv--cJkt~c!w"},
    {">s:K", "\\>td!Gw"},
    {">s:K", "js[:s-[kccK[-Gc[JcktcA-~s:w"},
    {"|s!!", "\\sk-b[>d-~c:-b[f~::~:Uw"},
    {"Pcc", ".aaw"},
    {"Pcc", ".v!}w[{J}[td-cJw"},
    {"!:d~t", "Nc[f~tt[d:!fcJ[:c4-[fcclw"},
    {"!:d~t", "\\tsf[:cf![~![UssK[:cf!w"},
    {"kJsU", "=JsdlF"},
    {"kJsU", "Nc[zv|>cK[skk[zv!-[:sfw"},
    {"!-s:c", "www"},
    {"sft", "?Gs,"},
    {"sft", "\\Gc[fsJl![:~UG-!w"},
    {"Pcc-tc", "n:sf![chcJ}-G~:Ub[!d}![:s-G~:Uw"},
    {"|v!GJss|", "{GcJc[~![:s-[|v!GJss|[tck-[~:[GcJcw"},
    {"AGcc!c", "{Gc[|~Ac[d!lcK[ksJ[-Gd-[-ssw"},
    {"-cd", "{fs[tcdhc!b[>tcd!cw"},
    {"dPJdAdKdPJd", "is-G~:U[Gd>>c:cKw[#J[K~K[~-,"},
    {"dPJdAdKdPJd", "Ysv[>vttcK[d[JdPP~-[sv-[sk[d[fdJJc:w"},
    {"!c!d|c", "?Js:U[G~ttw"},
    {"~-[~![-ss[PJ~UG-", "III"},
    {"~-[~![KdJl", "\"\"\""},
    {"~![~-[d[KJcd|", "III"},
    {"~[d|[dfdlc", "\"\"\""},
};

const std::multimap<std::string_view, std::string_view>& GetPhrases() {
    // Built once. The views point into the literals of the table, which live as long as the
    // program. Entries with equal keys keep the order of the table, so moving them changes which
    // reply a given random number picks.
    static const auto list = [] {
        std::multimap<std::string_view, std::string_view> byKey;
        for (const Phrase& phrase : phrases) byKey.emplace(phrase.key, phrase.reply);
        return byKey;
    }();
    return list;
}

// What the first alphabet does not hold stays.
std::string Substitute(std::string_view text, std::string_view from, std::string_view to) {
    // Each character is replaced once, by its place in the first alphabet, and the length stays
    // the same.
    std::string result(text);
    for (char& character : result)
        if (const size_t place = from.find(character); place != std::string_view::npos) character = to[place];
    return result;
}

// The length is given because a view of the array alone would stop before the terminating zero.
// The line break, at the last place of the plain alphabet, would then have no partner.
constexpr std::string_view allOfCipher(cipherAlphabet, sizeof cipherAlphabet);

}  // namespace

std::string ScramblePhrase(std::string_view text) {
    return Substitute(text, plainAlphabet, allOfCipher);
}

std::string UnscramblePhrase(std::string_view text) {
    return Substitute(text, allOfCipher, plainAlphabet);
}

std::optional<std::string> FindReply(std::string_view question) {
    const auto& list = GetPhrases();
    // Decided on the question as it came, before it is scrambled.
    const bool wantsQuestion = question == "\"";
    std::string key(question);
    // Lower case has to come before scrambling, as the two cases of a letter have different
    // partners. Keys of new entries must therefore be scrambled from lower case, or no question
    // will find them.
    std::ranges::transform(key, key.begin(), ToLower);
    const auto [first, last] =
        wantsQuestion ? std::pair(list.begin(), list.end()) : list.equal_range(ScramblePhrase(key));
    // Comes before the random number is drawn: an unknown question, or an empty one, uses none up,
    // and the range below has at least one entry.
    if (first == last) return std::nullopt;
    // The last number is the count less one: four entries with the same key give 0 to 3. When any
    // question will do, the range is the whole list, so a question with four replies comes up four
    // times as often as one with a single reply.
    const auto& chosen = *std::next(first, RandomInteger(0, int32_t(std::distance(first, last)) - 1));
    return UnscramblePhrase(wantsQuestion ? chosen.first : chosen.second);
}
