#pragma once
#include "battle/data/logic_base.h"
#include "battle/data/param_modify.h"
#include "battle/data/reader.h"
#include "battle/entity/entity.h"

// The reader for a record in the hands of a sender. Whatever he sends of one record shares it, with his modifications.
// A logicId other than 0 keeps the readers of different skills apart.
template <class Record>
Counted<typename Record::Reader> GetSharedReader(IEntity* sender, const Record& record, ILogicBase* logic,
                                                 int logicId = 0) {
  ParamModifyMgr* modifications = sender ? sender->GetParamModifyMgr() : nullptr;
  if (modifications) {
    if (auto shared = modifications->GetBaseDataReader(record, logicId)) return shared;
  }
  Counted<typename Record::Reader> reader = new typename Record::Reader(record);
  reader->userLogicID = logicId;
  if (logic) reader->LoadExcelDatas(logic->GetConfigRow());
  if (modifications) modifications->ModifyDatas(reader.get(), logic ? logic->GetWeaponType() : Keywords());
  return reader;
}
