#pragma once
#include <string>
#include <string_view>

#include "config/enums/taskfamily.h"

struct TaskInfoData;

// What a task asks for: a condition, and its parameters joined by ",". Both stand in a cell of the task's row.

int GetTaskNeedProgress(int condition, std::string_view parameters);
std::string GetTaskContentInfo(int condition, std::string_view parameters);  // as the player reads it

// The same by a task's family; only of daily, stage and theme race tasks is it known here.
std::string_view TaskArgOf(TaskFamily family, int taskId);
bool IsTaskFinished(TaskFamily family, const TaskInfoData& task);
