/*
 * Starts a child process with its input and output on two pipes, so that a test can talk to it
 * line by line. Say writes a line, Expect reads until one fits, and Wait closes the input and
 * collects the exit code. The destructor does what is left, so a test may skip Wait.
 */
#pragma once

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

/// A program that runs beside the test. What it writes tells the test how far it is.
class Program {
public:
    explicit Program(std::vector<std::string> command) : m_Name(command[0]) {
        int in[2], out[2];
        // Closed on exec, so the child keeps only the copies that dup2 makes. If it inherited the
        // writing end of its own input, it would never see that input end.
        if (pipe2(in, O_CLOEXEC) != 0 || pipe2(out, O_CLOEXEC) != 0) return;
        std::vector<char*> arguments;
        for (std::string& argument : command) arguments.push_back(argument.data());
        arguments.push_back(nullptr);
        m_Process = fork();
        if (m_Process == 0) {
            dup2(in[0], STDIN_FILENO);
            dup2(out[1], STDOUT_FILENO);
            execvp(arguments[0], arguments.data());
            _exit(127);
        }
        close(in[0]);
        // With this end open here, reading would not report the end of the output when the child
        // is gone.
        close(out[1]);
        m_In = in[1];
        m_Out = out[0];
    }
    ~Program() {
        if (m_Process > 0) kill(m_Process, SIGTERM);
        Wait();
        close(m_Out);
    }
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    pid_t Process() const { return m_Process; }

    /// The next line with this text. Without one for a minute the test fails.
    std::string Expect(const std::string& text) {
        for (std::string skipped, line; ReadLine(line); skipped += line + "\n")
            if (line.find(text) != std::string::npos) return line;
        ADD_FAILURE() << m_Name << " never wrote \"" << text << "\"";
        return {};
    }
    void Say(const std::string& line) {
        if (write(m_In, (line + "\n").c_str(), line.size() + 1) < 0) ADD_FAILURE() << m_Name << " has gone";
    }
    /// Ends its input and waits for its end. Its exit code; -1: a signal ended it.
    int Wait() {
        if (m_In >= 0) close(std::exchange(m_In, -1));
        int status = -1;
        // Taken out first, so that the process is waited for once; a second call finds -1 and
        // returns -1.
        const pid_t process = std::exchange(m_Process, -1);
        while (process > 0 && waitpid(process, &status, 0) < 0 && errno == EINTR) {
        }
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

private:
    bool ReadLine(std::string& line) {
        for (;;) {
            // What follows the line stays for the next call: "a", a newline and "b" give "a" and
            // keep "b".
            if (const size_t end = m_Read.find('\n'); end != std::string::npos) {
                line = m_Read.substr(0, end);
                m_Read.erase(0, end + 1);
                return true;
            }
            char buffer[4096];
            pollfd source{m_Out, POLLIN, 0};
            // The minute starts again with each piece of output.
            if (poll(&source, 1, 60'000) <= 0) return false;
            const ssize_t size = read(m_Out, buffer, sizeof buffer);
            if (size <= 0) return false;
            m_Read.append(buffer, size_t(size));
        }
    }

    std::string m_Name, m_Read;
    pid_t m_Process = -1;
    int m_In = -1, m_Out = -1;
};
