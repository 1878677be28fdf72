/*
 * Joins six tables of evaluation operations into one object, also exported as `operations`; a name
 * found in two tables is taken from the later one.
 */
import { capabilities } from '#operations/eval/capabilities'
import { gateLanes } from '#operations/eval/gate-lanes'
import { gateReports } from '#operations/eval/gate-reports'
import { judges } from '#operations/eval/judges'
import { leaks } from '#operations/eval/leaks'
import { packs } from '#operations/eval/packs'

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
