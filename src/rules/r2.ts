import * as blob from '#rules/blob'
import * as dataEdits from '#rules/data-edits'
import * as fileErrors from '#rules/file-errors'
import * as modelCalls from '#rules/model-calls'
import * as names from '#rules/names'
import * as paths from '#rules/paths'
import * as recall from '#rules/recall'
import { findSecretInData } from '#rules/redact'
import * as requests from '#rules/requests'
import * as urls from '#rules/urls'
import { VERSION } from '#rules/version'

/**
 * The shared rules under their published names, for callers that know them by name alone; our own code imports the
 * rules directly. Rules that take a clock, a zone or a random source get the real one in a row of their own.
 */
const r2 = {
  ...blob,
  ...dataEdits,
  ...fileErrors,
  ...modelCalls,
  ...names,
  ...paths,
  ...recall,
  ...requests,
  ...urls,
  VERSION,
  findSecretInData,
  outcomeAsk: names.outcome.ask,
  createRequest: (_text: string): requests.TurnRequest => requests.createRequest(Date.now(), Math.random),
  pushUndo: <Change>(stack: dataEdits.UndoStack<Change>, label: string, record: Change | null): boolean =>
    dataEdits.pushUndo(stack, label, record, Date.now()),
}

export const R2: typeof r2 = r2
