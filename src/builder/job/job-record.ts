import type { Snapshot } from '#agents/runtime/files'
import type { TodoItem } from '#agents/runtime/status-list'
import type { PendingDestination } from '#builder/delivery/destinations'
import type { CompiledRecord } from '#builder/delivery/documents'
import type { HostedOutcome } from '#builder/delivery/hosted-page'
import type { BuildVersion } from '#builder/delivery/versions'
import type { ServerEntry } from '#builder/write/server-entry'
import type { Stored } from '#render/sealed-frame'
import type { JobState } from '#rules/builds/job-states'
import type { ReferenceCheck } from '#rules/builds/missing-files'
import type { Requirement } from '#rules/builds/requirements'
import type { EditRecord } from '#rules/builds/undo-records'

/**
 * The whole state of a chat's build: what was agreed on, each file written so far, what failed and why, and all that lets
 * a run go on after a reload. It is saved with its chat. What isn't set yet is absent. Whoever adds a step of the build
 * adds its fields here, so that every step sees them all.
 */
export interface BuildJob extends Agreed, Planned, Running, Checked, Delivered {}

/** By path. */
export type ByPath<T> = Record<string, T>

interface Agreed {
  /** "j12-m3k9x2": never changed once it is stamped. */
  jobId20?: string | null
  jobKind20?: 'fresh' | 'update'
  projectName?: string
  /** A short title for people. */
  description130?: string
  title20?: string
  /** What every file is written from. */
  specText20?: string
  /** What the user had asked for when the build was authorised. */
  requirements20?: readonly Requirement[]
  planHash20?: string
  authorization20?: Authorization | null
  /** False for a job that must never run again. */
  authorised20?: boolean
  stopReason?: string
}

/** The user's yes, which holds for exactly what was shown. */
export interface Authorization {
  permission: 'GRANTED'
  kind: 'fresh' | 'update'
  /** Of the description and the files together. */
  hash: string
  specHash: string
  planHash: string
  createdAt: number
  /** It was made from the plan that the user has seen, and falls with the description of that plan. */
  fromStaged20?: true
  /** The one job that it was used for. */
  jobId20?: string
  action20?: 'build'
  grantedAt20?: number
}

export interface PlannedEntry {
  /** With "/" between folders. */
  path: string
  /** What the file is for; for a file of the user's, the change that is asked for. */
  desc?: string
  /** The requirements that it serves, by their `claim_id`. */
  req?: string[]
  /** It starts from the user's own text in `seedFiles`. */
  seed?: true
  /** Written by our code, not by a model. */
  generated?: 'package'
}

export interface ZipBase {
  /** In the file store. */
  id: string
  /** Files of it that gave way to others. */
  without: string[]
}

export interface FileScope {
  mode: 'explicit'
  /** As the user wrote them. */
  paths: string[]
  locked: boolean
}

interface Planned {
  /** Every file that this job writes, in this order. */
  manifest?: PlannedEntry[]
  /** The project. It may hold files that this job doesn't write. */
  files?: ByPath<string>
  /** Those whose text is Base64. */
  binaryFiles116?: ByPath<true>
  seedFiles?: ByPath<string>
  /** Since the job was last stamped. */
  written20?: ByPath<number>
  fileState20?: ByPath<FileOutcome>
  /** In the last run. */
  failed?: string[]
  failures20?: FileFailure[]
  /** Held back by policy. */
  skipped20?: { path: string; reason: string }[]
  /** Those that the user has given up. */
  abandoned20?: string[]
  scopeViolations20?: string[]
  scope20?: FileScope | null
  /** Nothing but these paths is ever handed over. */
  fileScope98?: { mode: 'exact'; paths: string[] }
  clampSkip24?: string | null
  scopeKept98?: string[]
  previousProject21?: { projectName?: string }
  /** The build in the other language: "undo" brings it back. */
  convertedFrom?: string | null
  /** The language that the project is converted to, and what the conversion is to keep to. */
  convertLang?: string
  convertSpec?: string
  /** Of a project that is too long to be converted at once. */
  nextPart75?: {
    totalParts: number
    part: number
    remaining: { convertSpec: string }[]
    /** The files of the parts before. */
    written?: PlannedEntry[]
  }
  /** What is to be made of an uploaded archive. */
  zipSpec?: string
  zipSeed?: boolean
  /** The archive that the project came in, with all that nobody has touched. */
  zipBase?: ZipBase
  zipSkipped75?: string[]
  editSeed?: boolean
  treeSeed?: boolean
  iterateRequest?: string
  /** It came in a file that somebody else may have made, and the user hasn't read yet what was ordered there. */
  ofOthers?: true
  /** What the user has said while it was written. It holds for each file that comes after. */
  corrections?: string[]
  iterateBackup?: ByPath<string>
  preIterate99?: ByPath<string>
  gutKept93?: string[]
  /** Waits for the user to pick a file. */
  pendingDelete100?: PendingDelete | null
  /** What the latest answer about its files has offered, which a plain "yes" or "undo" then means. */
  fileOffer?: { at: number; sends?: string; undoes?: true }
  moves130?: { from: string; to: string }[]
}

/** The question which file is to be deleted. */
export interface PendingDelete {
  /** The one that was offered; null when there were several. */
  path: string | null
  /** What the user has called it. */
  want: string
  /** In the order in which they were shown. */
  candidates?: string[]
  at: number
}

export type FileOutcome = 'succeeded' | 'retryable_failed' | 'permanently_failed' | 'refused' | 'abandoned'

export interface FileFailure {
  path: string
  code: FailCode
  retryable: boolean
  /** Where it failed, such as "generate", "verify" or "commit". */
  stage: string
  attempts: number
  detail: string
  t: number
}

export type FailCode =
  | 'provider_unreachable'
  | 'provider_timeout'
  | 'rate_limit'
  | 'credentials_missing'
  | 'provider_refusal'
  | 'truncated'
  | 'unknown'
  | 'validation_exhausted'
  | 'empty_patch'
  | 'queue_unavailable'
  | 'scope_refusal'
  | 'policy_refusal'
  | 'ignored131'

/** One line of the build's card. Events carry more fields. */
export interface ActivityRow {
  icon: string
  text: string
  t: number
  /** The job that it belongs to. */
  job20: string
}

export type WorkKind = 'thinking' | 'editing' | 'analyzing' | 'commands' | 'verifying'

/** All work of one kind that an order has taken, told in one line. */
export interface Work {
  kind: WorkKind
  /** Files and commands, each once. */
  on: string[]
  /** The latest one is what is being done now. */
  at: number
}

interface Running {
  status?: JobState | string
  statusVersion20?: number
  updatedAt20?: number
  completedAt20?: number
  /** The run must write nothing more. */
  stop?: boolean
  /** The user has stopped it. */
  stopped?: boolean
  /** What is being written, checked or mended at the moment. */
  current?: string
  startedAt?: number
  finishedAt?: number
  runStartedAt144?: number
  runToken83?: number
  gen20?: number
  /** Stands in place of the card's line of status. */
  notice?: string
  /** The page was closed while it was built, in a chat that nobody has opened since: there it goes on. */
  cutOff?: true
  planError?: string
  rewrite?: boolean
  workerJobId144?: string
  r6ToolCalls20?: object[]
  /** The files as they were when the run began. */
  r6TurnStart20?: Snapshot
  undoBefore20?: ByPath<string>
  stepCapHit131?: boolean
  windDownText131?: string
  r6Todos20?: TodoItem[]
  lastError20?: { message: string; at: number }
  retryOnly20?: string[] | null
  incompletePosted20?: boolean
  autoRepairPending81?: boolean
  autoRepairCount81?: number
  writeRaw20?: ByPath<string>
  editRefused54?: ByPath<true>
  truncated54?: ByPath<{ sent: number; total: number }>
  activity?: ActivityRow[]
  /** What the present order has taken so far, in the order in which it was begun. Its message keeps it. */
  works?: Work[]
  modelCalls?: number
  lastEventAt20?: number
  eventsDropped20?: number
  panelDismissed?: boolean
  hiddenFromChat20?: boolean
}

/** What the last look at the files has found, before the gate. */
export interface Verification {
  syntax: { checked: number; skipped: number; repaired: number; failed: string[] }
  /** Whether what the pages load is there. */
  interfaces: ReferenceCheck
  /** How the page did when it was tried. */
  tested: string
}

/** What the gate says of a finished project. Only `pass` lets it be handed over. */
export interface GateOutcome {
  pass: boolean
  /** Nothing was asked for that it could hold against the files. */
  notApplicable?: boolean
  checklist: { pass: boolean; items: { status?: string }[]; error: string }
  runtime: { status: string; items: { status?: string }[]; reason?: string }
  [more: string]: unknown
}

/** One thing that was asked for, and whether the project has it. */
export interface ChecklistItem {
  /** "R1", by its place among the requirements. */
  id: string
  text: string
  /** Only what is proven is a "pass". What a model merely says is "uncertain", for and against. */
  status: 'pass' | 'uncertain'
  /** Where it stands, and the words there. */
  file: string
  evidence: string
  reason: string
  /** What shows that it works. */
  testSteps: Step[]
}

/** Something done or looked for in a finished project. */
export interface Step {
  action: string
  [field: string]: unknown
}

/** What came of trying a project out in one way. */
export interface LaneResult {
  /** "fail" is only for what was seen to go wrong; what could not be tried is "not-run". */
  status: 'pass' | 'fail' | 'not-run' | 'not-applicable'
  items: { id: string; status: 'pass' | 'uncertain'; detail: string }[]
  /** What was done, or why it failed or could not be done. */
  reason: string
  /** It was opened and never answered: it hangs, or the device was too slow for it. */
  isSilent?: true
  /** It loads parts from the web, and did not work without them. */
  needsWeb?: true
  /** Of what has failed, only what the program itself says. */
  fault?: string
  /** What has to be typed behind the start of a program, by the file that starts it: "FOLDER". */
  wants?: Record<string, string>
  /** It works, and its tests fail with this. */
  concern?: string
}

export interface RepairCause {
  code: FailCode
  retryable: boolean
  detail: string
}

/** What a file held before it was changed or removed; null when it wasn't there. */
export interface FileVersion {
  id: string
  content: string | null
  at: number
  reason: string
}

interface Checked {
  /** What is being looked at now: "syntax", "repair", "references", "compile", "scope" or "runtime". */
  verifyPhase75?: string
  verifyChecked?: number
  /** Scripts that were too large to be checked. */
  verifySkipped?: number
  verifyUnsupported?: { path: string; reason: string }[]
  /** A print of each file as it was last looked over, since it may be written in afterwards. */
  checkedPrints?: ByPath<string>
  /** What is wrong with each file. */
  verifyError120?: ByPath<string>
  repairedFiles?: string[]
  repairBudgetExhausted54?: { globalCap: number; concurrentCap: number; attempted: number; abandoned: string[] } | null
  /** Not mended, since they are as they were after an earlier try. */
  unchangedArtifact120?: string[]
  /** Of the files that failed before the checks are run again. */
  repairFingerprint120?: ByPath<string> | null
  verification20?: Verification | null
  gateRequired20?: boolean
  gateResult20?: GateOutcome | null
  /** Why the latest repair of a file has failed. */
  repairCause54?: ByPath<RepairCause>
  /** The prints of the patches that were tried on each file. */
  repairTried54?: ByPath<string[]>
  fileHistory20?: ByPath<FileVersion[]>
  ready75?: { pass: boolean; approved?: boolean; at: number; gen?: number } | null
  scopeChecklist20?: ChecklistItem[] | null
  runtimeChecks20?: LaneResult | null
  readBack116?: { pass: boolean; issues: string[] } | null
  reviewContext116?: object | null
}

interface Delivered {
  completionPosted?: boolean
  /** What each file held before the latest change; null for one that was new. */
  undo20?: EditRecord & { removed?: string[] }
  /** The latest change has changed nothing, and nobody has wanted to undo it yet. */
  cameToNothing?: boolean
  hosted75?: HostedOutcome | null
  /** Sites that its page online may use, as the user has said, or as long as nobody else had a say in it. */
  mayReach?: string[]
  /** Those that its code names, and that it is kept from. */
  barred?: string[]
  /** The user has taken its page offline, and no change is to bring it back. */
  keptOffline?: boolean
  zipResult20?: { ok: boolean; reason: string; [field: string]: unknown }
  /** The settings that its code reads. */
  envExample63?: string[]
  /** The oldest first. */
  versions116?: BuildVersion[]
  currentVersion116?: number
  stoppedParts116?: string[]
  server116?: ServerEntry | null
  /** The documents that were made of their descriptions. */
  compiled116?: CompiledRecord[] | null
  pendingDestination116?: PendingDestination | null
  /** What its user has entered where the page is tried. No change of the project loses it. */
  pageStore?: Stored
}

declare module '#core/records' {
  interface Chat {
    buildJob?: BuildJob | null
  }
}

/** What every build starts from. */
export function emptyJob(): BuildJob {
  return {
    status: 'idle',
    projectName: '',
    manifest: [],
    files: {},
    failed: [],
    current: '',
    stop: false,
    activity: [],
    startedAt: 0,
    finishedAt: 0,
    notice: '',
    gen20: 0,
  }
}
