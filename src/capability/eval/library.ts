/*
 * Merges six groups of operations into one object. The version stands first, so a group with a
 * version field of its own would replace it.
 */
import { capabilities } from '#capability/eval/capabilities'
import { gateLanes } from '#capability/eval/gate-lanes'
import { gateReports } from '#capability/eval/gate-reports'
import { judges } from '#capability/eval/judges'
import { leaks } from '#capability/eval/leaks'
import { packs } from '#capability/eval/packs'

export const EvalCoreR18 = {
  version: '7.0.168-r18-draft',
  ...gateReports,
  ...gateLanes,
  ...leaks,
  ...packs,
  ...judges,
  ...capabilities,
}

export { EvalCoreR18 as operations }
