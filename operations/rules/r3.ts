/*
 * Gathers the rules of several modules into one flat object under fixed names. Many entries are
 * the imported function or constant itself, so they behave exactly as they do at home. The others
 * are thin wrappers that supply the time in one of three ways: read on each call, taken as an
 * optional argument, or passed on as the function Date.now to an object that outlives the call.
 * The wrappers keep no state; whatever changes lives in the records handed in or the objects
 * handed out.
 */
import * as delivery from '#operations/rules/delivery'
import * as finish from '#operations/rules/finish-report'
import * as publication from '#operations/rules/publication'
import * as todos from '#operations/rules/todos'
import * as shelf from '#rules/builds/build-shelf'
import * as jobs from '#rules/builds/job-states'
import * as addresses from '#rules/pages/addresses'
import { createGateSession, type GateSession } from '#rules/safety/gate-session'
import * as gate from '#rules/safety/safety-gate'
import { deviceZone } from '#rules/time/calendar'
import * as commitments from '#rules/time/commitments'
import * as commit from '#rules/time/schedule-commit'
import { VERSION } from '#rules/version'

/**
 * The rules for builds, schedules and safety under their published names, for callers that know them by name alone;
 * our own code imports the rules directly. Those that take a clock get the real one.
 */
const r3 = {
  VERSION,
  JOB_STATES: jobs.JOB_STATES,
  jobTransition: jobs.jobTransition,
  JOB_EVENT_TYPES: jobs.JOB_EVENT_TYPES,
  JOB_EVENT_CAP: jobs.JOB_EVENT_CAP,
  // The time is the fourth argument of the rule, so detail is passed on even when it is undefined.
  jobEvent: (job: jobs.EventfulJob | null, type: string, detail?: unknown): boolean =>
    jobs.jobEvent(job, type, detail, Date.now()),
  FINISH_BOUNDS: finish.FINISH_BOUNDS,
  checkFinish: finish.checkFinish,
  _cutAtSentence: finish.cutAtSentence,
  boundFinish: finish.boundFinish,
  nextJobGen: jobs.nextJobGen,
  jobGen: jobs.nextJobGen,
  genChanged: jobs.genChanged,
  // Since now stands before limit, a caller that wants its own limit at the present time passes
  // undefined for now; null would not bring in the default.
  noProgress: (job: finish.WatchedJob | null, now: number = Date.now(), limit?: number): finish.Progress =>
    finish.noProgress(job, now, limit),
  SHELF_CAP: shelf.SHELF_CAP,
  shelfPush: (records: shelf.ShelfRecord[] | null, build: Partial<shelf.ShelfRecord> | null): shelf.ShelfRecord[] =>
    shelf.shelfPush(records, build, Date.now()),
  _foldName: shelf.foldTitle,
  shelfFind: shelf.shelfFind,
  SECRET_PATH_RE: gate.SECRET_PATH_RE,
  isSecretPath: gate.isSecretPath,
  _normPath: gate.normPath,
  _inRoot: gate.inRoot,
  classifyCommand: gate.classifyCommand,
  _decodeIPv4: addresses.decodeIPv4,
  isPrivateAddress: addresses.isPrivateHost,
  _rawHost: addresses.rawHost,
  checkUrl: addresses.checkUrl,
  decide: gate.decide,
  // Neither time nor zone is left to the caller, and the zone is asked for anew on each call.
  commitmentRecord: (text: string, details?: commitments.CommitmentDetails | null): commitments.Commitment =>
    commitments.commitmentRecord(text, details, Date.now(), deviceZone()),
  isCommitment: commitments.isCommitment,
  // The default is evaluated on each call, not once at loading, and the generic type gives the
  // caller back the kind of record it passed in.
  commitmentDone: <Kept extends commitments.OpenCommitment>(record: Kept, now: number = Date.now()): Kept =>
    commitments.commitmentDone(record, now),
  CLAIM_MS: commitments.CLAIM_MS,
  // To fix the time without naming a chat, pass undefined in between, as in claimDue(task,
  // undefined, 9000).
  claimDue: <Task extends commitments.ClaimableTask | null>(
    task: Task,
    chatId?: string | null,
    now: number = Date.now(),
  ): Task => commitments.claimDue(task, chatId, now),
  claimExpired: (task: commitments.ClaimableTask | null, now: number = Date.now()): boolean =>
    commitments.claimExpired(task, now),
  publish: publication.publish,
  publishEntry: publication.publishEntry,
  disposeEntry: publication.disposeEntry,
  // Takes the function and not its result: a session decides at many later moments, and Date.now()
  // here would freeze it at the time of its creation.
  createGateSession: (): GateSession => createGateSession(Date.now),
  DELIVERY_INLINE_CAP: delivery.DELIVERY_INLINE_CAP,
  DELIVERY_WAKE_CAP: delivery.DELIVERY_WAKE_CAP,
  // Needs the function for the same reason, as claim() stamps the time at which it is called.
  createDelivery: (jobId?: string | null, result?: { text?: unknown } | null): delivery.Delivery =>
    delivery.createDelivery(jobId, result, Date.now),
  STOP_RULE: finish.STOP_RULE,
  resolveStopReason: finish.resolveStopReason,
  twoPhaseCommit: delivery.twoPhaseCommit,
  finishEnvelope: finish.finishEnvelope,
  createTodoList: todos.createTodoList,
  createPlanFold: todos.createPlanFold,
  commitScheduledAt: commit.commitScheduledAt,
  collapseLatestOnly: commit.collapseLatestOnly,
  // Two times are involved: occurrenceAt names the run that was due, while the clock dates the
  // receipt. An occurrence of 4000 received at 5000 gets a receipt with at 5000.
  markReceipt: (
    task: commit.ScheduledTask | null,
    occurrenceAt: unknown,
    messageId?: string | null,
  ): ReturnType<typeof commit.markReceipt> => commit.markReceipt(task, occurrenceAt, messageId, Date.now()),
  markExecuted: (
    task: commit.ScheduledTask | null,
    messageId?: string | null,
  ): ReturnType<typeof commit.markExecuted> => commit.markExecuted(task, messageId, Date.now()),
  checkConcurrency: (task: commit.ScheduledTask | null, expected?: number | string | null): commit.WriteCheck =>
    commit.checkConcurrency(task, expected, Date.now()),
  planSteps: todos.planSteps,
}

/**
 * The type comes from the literal, so a new entry needs no second declaration, but the list of
 * names in the test has to grow with it.
 */
export const R3: typeof r3 = r3
