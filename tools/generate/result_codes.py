"""Writes net/result_codes.h from src/net/result_codes.txt: result_codes.py <output folder> <result_codes.txt>"""
import pathlib
import sys

from files import save

HEADER = """#pragma once
#include <cstdint>
#include <iterator>
#include <string_view>

// The result codes of the game server. Generated from src/net/result_codes.txt.

enum ErrorCodeEnum : std::uint32_t {
%s
};

// How the client answers a code.
enum class ResultAction : std::uint8_t { Tip, ConfirmLogin, Login, ForgetLogin, Upgrade, Resend };

struct ResultCode {
  std::string_view name;
  ResultAction action;
};

// By code; the first entry stands for all that are unknown.
inline constexpr ResultCode kResultCodes[] = {
    {"", ResultAction::Tip},
%s
};

constexpr const ResultCode& GetResultCode(std::uint32_t code) {
  return kResultCodes[code < std::size(kResultCodes) ? code : 0];
}
"""

folder, source = sys.argv[1:]
codes = []
for line in pathlib.Path(source).read_text().splitlines():
    if line and not line.startswith("#"):
        code, name, *action = line.split()
        codes.append((name, action[0] if action and action[0] != "queue" else "tip"))
        assert int(code) == len(codes), f"code {code} stands at place {len(codes)}"

target = pathlib.Path(folder, "net/result_codes.h")
save(target, HEADER % (
    "\n".join(f"  {name} = {number}," for number, (name, _) in enumerate(codes, 1)),
    "\n".join(f'    {{"{name}", ResultAction::{action[0].upper() + action[1:]}}},' for name, action in codes)))
