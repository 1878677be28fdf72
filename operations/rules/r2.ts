/*
 * Gathers the exports of many rule modules into one flat object. The modules are spread first,
 * single picks follow, and the rows that fill in time, zone, chance or memory come last, where
 * they replace exports of the same name. A call to such a row goes straight on to the module's own
 * function with the missing arguments added. The clock is read at the call or handed on as a
 * function, never fixed at load. Only the memory of voices is kept here from one call to the next.
 */
import * as build from '#operations/rules/build'
import * as connections from '#operations/rules/connections'
import * as contextFit from '#operations/rules/context-fit'
import * as errors from '#operations/rules/errors'
import { classifyBuildError } from '#operations/rules/file-errors'
import * as json from '#operations/rules/json'
import * as names from '#operations/rules/names'
import * as pageView from '#operations/rules/page-view'
import * as player from '#operations/rules/player'
import * as recall from '#operations/rules/recall'
import * as tasks from '#operations/rules/tasks'
import * as tex from '#operations/rules/tex'
import * as tools from '#operations/rules/tools'
import * as replies from '#rules/answers/replies'
import * as research from '#rules/answers/research'
import { sessionSummaryText } from '#rules/answers/session-summary'
import * as stall from '#rules/answers/stall'
import * as prompt from '#rules/answers/told-to-models'
import * as requests from '#rules/asks/latest-request'
import * as pageWanted from '#rules/asks/page-wanted'
import * as dataEdits from '#rules/builds/data-edits'
import * as builds from '#rules/builds/missing-files'
import * as teamFiles from '#rules/builds/team-files'
import * as undoRecords from '#rules/builds/undo-records'
import { foldPrintSync } from '#rules/hash'
import { createWriteChain } from '#rules/in-line'
import * as folded from '#rules/language/names'
import { splitSentences } from '#rules/language/sentences'
import * as audio from '#rules/media/audio'
import * as vision from '#rules/media/model-sees'
import { createDisplayState } from '#rules/media/one-overlay'
import * as speech from '#rules/media/speech'
import * as voiceText from '#rules/media/voice-text'
import { docxError } from '#rules/media/word-file-errors'
import * as notices from '#rules/notices'
import * as pages from '#rules/pages/page-view'
import { extractUrls, normalizeUrl } from '#rules/pages/urls'
import * as eventLog from '#rules/records/event-log'
import { truncateMemoryValue } from '#rules/records/fact-length'
import * as spaces from '#rules/records/spaces'
import * as blob from '#rules/records/stored-state-format'
import { judgeRunResult } from '#rules/run-verdict'
import * as paths from '#rules/safety/paths'
import { findSecretInData } from '#rules/safety/redact'
import { DEFAULT_ZONE, deviceZone } from '#rules/time/calendar'
import * as schedule from '#rules/time/schedule'
import * as dates from '#rules/time/times-of-models'
import { validateZone } from '#rules/time/valid-zone'
import * as registries from '#rules/tool-declarations'
import { VERSION } from '#rules/version'
import * as modelCalls from '#rules/wire/model-calls'
import { timingEnabled, versionGate } from '#rules/wire/version-gate'

/**
 * One object for the life of the module, passed to each `pickTtsVoice` call. A new one per call
 * would forget the voice picked before.
 */
const voiceMemory: audio.VoiceMemory = {}

/**
 * The shared rules under their published names, for callers that know them by name alone; our own code imports the
 * rules directly. Rules that take a clock, a zone or a random source get the real one in a row of their own.
 */
const r2 = {
  ...audio,
  ...blob,
  ...build,
  ...builds,
  ...spaces,
  ...connections,
  ...contextFit,
  ...dataEdits,
  ...dates,
  ...errors,
  ...eventLog,
  ...folded,
  ...json,
  ...modelCalls,
  ...names,
  ...notices,
  ...pageView,
  ...pages,
  ...pageWanted,
  ...paths,
  ...player,
  ...prompt,
  ...recall,
  ...registries,
  ...replies,
  ...requests,
  ...research,
  ...schedule,
  ...speech,
  ...stall,
  ...tasks,
  ...teamFiles,
  ...undoRecords,
  ...tex,
  ...tools,
  ...vision,
  ...voiceText,
  VERSION,
  classifyBuildError,
  createDisplayState,
  createWriteChain,
  docxError,
  extractUrls,
  findSecretInData,
  foldPrintSync,
  judgeRunResult,
  normalizeUrl,
  sessionSummaryText,
  splitSentences,
  timingEnabled,
  truncateMemoryValue,
  validateZone,
  versionGate,
  outcomeAsk: names.outcome.ask,
  // This row and those below must stay after the spreads: of two equal keys the later one wins, so
  // further up they would be replaced by the versions that expect a clock. The text is accepted
  // but not used; the request is made from time and chance alone.
  createRequest: (_text: string): requests.TurnRequest => requests.createRequest(Date.now(), Math.random),
  // The time is read when the change is pushed, so each undo record carries its own moment.
  pushUndo: <Change>(stack: dataEdits.UndoStack<Change>, label: string, record: Change | null): boolean =>
    dataEdits.pushUndo(stack, label, record, Date.now()),
  // `print` may be left out and is then passed on as undefined, which keeps the time in third
  // place.
  archiveFolded: (turns: contextFit.Turns, print?: string): contextFit.FoldArchive =>
    contextFit.archiveFolded(turns, print, Date.now()),
  buildDiagnostics: (details: errors.DiagnosticDetails): string => errors.buildDiagnostics(details, Date.now()),
  // The function `Date.now` is handed over, not its result: a log outlives this call, and each
  // event appended later needs the time of its own.
  createEventLog: (seed?: Partial<eventLog.EventSnapshot> | null): eventLog.EventLog =>
    eventLog.createEventLog(seed, Date.now),
  // The microphone asks this clock only for moves that come without a time, so callers that pass
  // times should count them as `Date.now` does, or the debounce compares unlike numbers.
  createMicState: (): player.MicState => player.createMicState(Date.now),
  describeActivity: (activity: tasks.Activity): string => tasks.describeActivity(activity, deviceZone()),
  // `??` keeps a given time of 0, which is a real moment, while `||` also takes an empty zone name
  // as none given.
  inQuietHours: (at?: number | null, hours?: schedule.QuietHours | null, zone?: string | null): boolean =>
    schedule.inQuietHours(at ?? Date.now(), hours, zone || deviceZone()),
  // Reached through `globalThis` and `?.`, a missing `navigator` gives an undefined language; the
  // bare name would throw where it is not defined.
  jobHeaderBlock: (): string => prompt.jobHeaderBlock(Date.now(), deviceZone(), globalThis.navigator?.language),
  // Unlike its neighbours this falls back to the default zone, so a rule without a zone fires at
  // the same moment on whichever device it is worked out. Using the device's zone here would shift
  // such rules.
  nextFire: (rule: schedule.StoredRule | null, now?: number | null, zone?: string | null): number | null =>
    schedule.nextFire(rule, now ?? Date.now(), zone || DEFAULT_ZONE),
  nowLine: (): string => prompt.nowLine(Date.now(), deviceZone()),
  // Chance goes in beside the time so that two notices of the same millisecond still get different
  // ids.
  notifyRecord: (type?: unknown, text?: unknown): notices.NoticeRecord =>
    notices.notifyRecord(type, text, Date.now(), Math.random),
  // The present moment decides what "today" means, and the zone decides on which day that moment
  // falls.
  parseDateExpression: (phrase: unknown, zone?: string | null): string | null =>
    dates.parseDateExpression(phrase, Date.now(), zone || deviceZone()),
  // The type parameter gives the caller back its own kind of voice, not just the general one.
  pickTtsVoice: <V extends audio.Voice>(voices: readonly V[], language: string): V | null =>
    audio.pickTtsVoice(voices, language, Date.now(), voiceMemory),
  providerConfigSnapshot: (settings: tasks.ProviderSettings): tasks.ProviderSnapshot =>
    tasks.providerConfigSnapshot(settings, Date.now()),
  // Stamps the finding with the same clock that `visionCap` reads below; the two must agree, as a
  // finding lapses with age.
  recordVisionCap: (store: vision.TextStore, model: string, saw: boolean): boolean =>
    vision.recordVisionCap(store, model, saw, Date.now()),
  // The name carries a date and a random part, so asking twice for one task gives two names. Keep
  // the first if the file is to be found again.
  reportFilename: (task: tasks.ReportedTask): string =>
    tasks.reportFilename(task, Date.now(), Math.random, deviceZone()),
  reviveEventLog: (snapshot: unknown): eventLog.EventLog => eventLog.reviveEventLog(snapshot, Date.now),
  // The current time is the start from which the new deadline is counted, 30 seconds on for a
  // record whose deadline is null.
  stallArm: (record: stall.StallRecord | null): number | null => stall.stallArm(record, Date.now()),
  taskId: (): string => tasks.taskId(Date.now(), Math.random, deviceZone()),
  timeLine: (): string => prompt.timeLine(Date.now(), deviceZone()),
  // Null means that nothing is known, either because nothing was noted or because the note is too
  // old; it must not be read as "no".
  visionCap: (store: vision.TextStore, model: string): 'yes' | 'no' | null =>
    vision.visionCap(store, model, Date.now()),
}

/**
 * The type is taken from the object itself, so a rule added to a spread module appears here with
 * its exact signature and no second list to keep in step.
 */
export const R2: typeof r2 = r2
