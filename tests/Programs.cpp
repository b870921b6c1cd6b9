/*
 * Runs programs and functions for tests in child processes and turns their wait status into a
 * plain result. Both ways fork through ForkFromTest, which ties the child's life to the test's.
 * The last three functions change the calling process itself, and its later children inherit that,
 * so they belong in a child, such as the body given to RunInProcess.
 */
#include "tests/Programs.h"

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sched.h>
#include <signal.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "platform/Process.h"

// The test's id is taken before the fork, for the child to compare with its parent's. The death
// signal stays set across execv, so it holds for ordinary programs too.
pid_t ForkFromTest() {
    const pid_t test = getpid();
    const pid_t process = fork();
    // The test may be gone already.
    if (process == 0 && (prctl(PR_SET_PDEATHSIG, SIGKILL) != 0 || getppid() != test)) _exit(126);
    return process;
}

ProgramEnd RunProgram(const std::string& name, const std::vector<std::string>& arguments, const std::string& directory,
                      const std::vector<std::pair<std::string, std::string>>& environment) {
    const std::string own = platform::GetProgramPath();
    const std::string program = own.substr(0, own.rfind('/') + 1) + name;
    std::vector<char*> words = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);
    int output[2];
    if (pipe(output) != 0) throw std::runtime_error("no pipe for the program's output");
    const pid_t process = ForkFromTest();
    if (process == 0) {
        dup2(output[1], STDOUT_FILENO);
        dup2(output[1], STDERR_FILENO);
        close(output[0]);
        close(output[1]);
        for (const auto& [variable, value] : environment) setenv(variable.c_str(), value.c_str(), 1);
        if (chdir(directory.c_str()) == 0) execv(program.c_str(), words.data());
        _exit(126);
    }
    // While the parent held this end open, read would never report the end of the output.
    close(output[1]);
    ProgramEnd end;
    char block[4096];
    // Reading comes before waitpid: a child that has filled the pipe blocks until someone reads,
    // and would never end.
    for (ssize_t count; (count = read(output[0], block, sizeof block)) > 0;) end.output.append(block, size_t(count));
    close(output[0]);
    int status = 0;
    waitpid(process, &status, 0);
    if (WIFEXITED(status)) end.exitCode = WEXITSTATUS(status);
    if (WIFSIGNALED(status)) end.signal = WTERMSIG(status);
    return end;
}

int RunInProcess(const std::function<int()>& body) {
    // Or the copy would write out what waits in our buffers, too.
    std::fflush(nullptr);
    const pid_t process = ForkFromTest();
    // Only the low 8 bits of the result arrive: 256 comes back as 0, and -1 as 255.
    if (process == 0) _exit(body());
    int status = 0;
    waitpid(process, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}

bool LoseFilePermissions() {
    std::vector<sock_filter> steps = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr))};
    for (const unsigned call : {SYS_chmod, SYS_fchmod, SYS_fchmodat, SYS_link, SYS_linkat}) {
        // On a match the next step refuses the call with EPERM; otherwise that step is skipped.
        steps.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, call, 0, 1));
        steps.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EPERM));
    }
    steps.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW));
    const sock_fprog filter = {static_cast<unsigned short>(steps.size()), steps.data()};
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter) == 0;
}

bool LoseStackLimit() {
    const rlimit none = {RLIM_INFINITY, RLIM_INFINITY};
    return setrlimit(RLIMIT_STACK, &none) == 0;
}

bool LoseProcessFiles() {
#ifdef __SANITIZE_ADDRESS__
    // The sanitizer finds there where the stack begins, and which threads there are. Without it, it calls sound
    // programs faulty.
    return false;
#endif
    // The new user namespace gives the right to mount, and the new mount namespace keeps the empty
    // /proc from other processes.
    return unshare(CLONE_NEWUSER | CLONE_NEWNS) == 0 && mount("none", "/proc", "tmpfs", 0, nullptr) == 0;
}
