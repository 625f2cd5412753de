#include "battle/entity/damage.h"
