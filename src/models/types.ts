import type { Generation } from '#core/generation'
import type { Late } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { lvPost5 } from '#relay/live-view'
import type { relayBases76 } from '#relay/nodes'
import type { nodeFetch76, relayFetch76, relayHeaders65 } from '#relay/request'
import type { ProviderRoute } from '#rules/wire/provider-routes'
import type { permsLoad6, permsSave6 } from '#tools/permission-store'

/**
 * What is asked of a model, what it answers, and what is known of the way there. A leg is one way to a model that the
 * walk tries; a circuit is the pause that keeps a failing leg from being tried.
 */

export interface ModelMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
  /** What the user has sent with it. A leg that can't show them tells their names. */
  pictures?: readonly Picture[]
}

export interface Picture {
  name: string
  /** A data URL. */
  url: string
}

/** Legs without a key take one text, which travels in an address. All others take messages. */
export type Payload = ModelMessage[] | string

// A call and its answer

/** One request to one leg. */
export interface ModelCall {
  payload: Payload
  /** Ends the request. Without it the adapter takes the signal of the turn, with a deadline of its own. */
  signal?: AbortSignal
  /** The turn that it is made for: its Stop, its tools. Small calls have none, and never carry tools. */
  generation?: Generation | null
  /** Gets the whole text so far with each piece, and what was thought before. With it, a leg streams if it can. */
  onText?: (text: string, thoughts?: string) => void
  /** Called with all that comes in, thoughts too. Whoever listens decides alone how long a streamed answer may take. */
  onSign?: () => void
  /** Called when the relay says that a slow model is at work, though nothing has come of it yet. */
  onAtWork?: () => void
}

/**
 * Asks one leg. Whatever it takes from the rest of the app comes in `services`, so that a test, or outside code, can
 * hand it others. It writes nothing on the turn: what it learns stands in the answer. Failures are `ProviderFailure`s.
 */
export type Adapter<Options = undefined> = (
  call: ModelCall,
  options: Options,
  services?: Partial<AdapterServices>,
) => Promise<Answer>

export interface Answer {
  /** Finished: without a speaker's label and cleaned; `TOOL_MARKER48` for an answer of tool calls alone. */
  text: string
  /** "length" when it was cut off at the limit, and goes on when asked; "loop" when it only repeated itself. */
  finish?: string
  /** Who answered, where the relay says so. */
  leg?: string
  model?: string
  /** How many tokens it takes at once, where its server tells. */
  context?: number
  /** Its server takes no tools, or at a high price: the model is told of them in words. */
  toolsInWords?: boolean
  /** The relay has moved the chat to another model than the one asked for. */
  movedTo?: string
  movedFrom?: string
  /** At most 4,000 characters. */
  thinking?: string
  /** Only calls of a turn that offered tools have any. */
  toolCalls?: ToolCall[]
}

/** As models send it: the arguments are JSON text. */
export interface ToolCall {
  id: string
  type: string
  function: { name: string; arguments: string }
}

export interface ToolDeclaration {
  type: 'function'
  function: { name: string; description: string; parameters: Record<string, unknown> }
}

/** What the relay's own walk over its legs is told. Only what is set is sent. */
export interface RelayOptions {
  model?: string
  maxTokens?: number
  sessionId?: string
  /** What the user writes. */
  language?: string | undefined
  effort?: string
  temperature?: number | null
  /** The chat that this one was forked from. */
  affinity?: string
  fileTurn?: boolean
  /** Only this model may answer. */
  pin?: boolean
  purpose?: string
  /** Nobody waits for it, so whoever else asks the same model goes first. */
  standsBack?: boolean
  /** A secret name: who asks by it again gets the answer that is being written, and not another one. */
  lasting?: string
}

/** A provider that the relay only passes requests on to, with its key. */
export interface RouteInUse extends ProviderRoute {
  name: string
  /** Nobody has chosen it, or its model: there is just no other. */
  standsIn?: true
}

/** A leg behind a route of the relay: its own route and model, and whose call it is. */
export interface RelayLegOptions {
  route: string
  model: string
  /** The app's own machinery asks, so no question may be shown. */
  internal?: boolean
  purpose?: string
}

export type KeylessLeg = 'ostrel' | 'broken' | 'curious' | 'prexzy'

/** The adapters that the walk calls. */
export interface Adapters {
  /** POST /chat. */
  relay: Adapter<RelayOptions>
  pollinations: Adapter
  relayLeg: Adapter<RelayLegOptions>
  gemini: Adapter<Pick<RelayLegOptions, 'internal' | 'purpose'>>
  custom: Adapter
  vault: Adapter<{ vaultRef: string }>
  keyless: Adapter<KeylessLeg>
}

/** What adapters use of the app. An adapter that needs more adds it here. */
export interface AdapterServices {
  relayFetch76: typeof relayFetch76
  nodeFetch76: typeof nodeFetch76
  relayHeaders65: typeof relayHeaders65
  relayBases76: typeof relayBases76
  RELAY65: string
  OSTREL: string
  BROKEN: string
  CA: string
  PX: string
  TOOL_MARKER48: string
  chatModel68(): string
  purposeFor(purpose?: string): string
  sanitize(text: string): string
  /** The answer becomes part of a file, in which the blanks at its start count too. */
  asWritten?: true
  isProviderNotice66(text: string): boolean
  /** Ends with the turn's Stop or after the time. */
  genSignal(ms?: number, generation?: Generation | null): AbortSignal | undefined
  /** The request's `tools` and `tool_choice`, or nothing for a turn that offers none. */
  toolsBody48(generation?: Generation | null): { tools?: ToolDeclaration[]; tool_choice?: 'auto' }
  noteWalkLegsDown76(legs: unknown): void
  now(): number
  PERM_LOCKED6: readonly string[]
  permsLoad6: typeof permsLoad6
  permsSave6: typeof permsSave6
  permAsk6: Late['permAsk6']
  lvPost5: typeof lvPost5
  lvVaultId5: Late['lvVaultId5']
  vaultAuth76: Late['vaultAuth76']
}

// What a question comes to

/** Without a failure, the text is an answer. With one, it tells the user in a sentence why there is none. */
export interface Reply {
  text: string
  failure?: Failure
  /** What tools had found, as it is, since no model has answered from it. */
  isUnwritten?: true
}

/** Why there is no answer. Its message keeps it, so that nobody has to know our sentences. */
export interface Failure {
  kind: FailureKind
  /** Who was asked last, as the user knows it, and what came of it: a code of the relay, or the error's text. */
  service?: string
  status?: number
  said?: string
}

export type FailureKind =
  /** No service gave an answer. */
  | 'unanswered'
  /** Nobody could read the attached document. */
  | 'document'
  /** Only the user can put it right: a key, an address, the choice of the model. */
  | 'settings'
  /** A greeting or the workings of the app came in the place of an answer. */
  | 'useless'
  | 'interrupted'
  /** Ours: something broke on the way. */
  | 'fault'

declare module '#core/records' {
  interface Message {
    failure?: Failure
  }
}

// Failures

/** Every adapter fails with one. Make it with `providerFailure` or `relayFailure` (`#models/failures`). */
export interface ProviderFailure extends Error, FailureFields {}

export interface FailureFields {
  /** 0 or absent without an answer. */
  status?: number
  /** The relay's code, or one of the adapter's own. */
  code72?: string
  retryable72?: boolean
  /** What a blocked message was blocked for. */
  kind72?: string
  legs72?: LegReport[]
  soonestReset72?: number
  /** A sentence of the relay for people: which server has failed, and how. */
  told?: string
  /** What only the user can do about it, as a whole sentence. */
  remedy?: string
  /** No service was reached at all. */
  nodeRouting76?: true
  retries72?: unknown[]
}

/** What the relay says of a leg that it tried. */
export interface LegReport {
  leg?: string
  id?: string
  code?: string
}

export type FailureClass = 'transient' | 'terminal'

// The walk

export type LegId =
  | 'custom'
  | 'vault87'
  | 'unified-stream'
  | 'unified'
  | 'pollinations-stream'
  | 'pollinations'
  | 'tokenharbor'
  | 'zai'
  | 'gemini'
  | KeylessLeg

export type Outcome = 'ok' | 'ok_no_file35' | FailureClass | 'cancelled' | 'skipped' | 'discarded'

export type SkipReason =
  | 'window'
  | 'deadline'
  | 'cap'
  | 'all_legs_exhausted'
  | 'pinned_down'
  | 'circuit_open'
  | 'infeasible'
  | 'resting'
  | 'user_needed'

/** What came of one leg, tried or passed over. The answer's message keeps the list. */
export interface Attempt {
  provider: LegId
  level: number
  outcome: Outcome
  durationMs: number
  reason?: SkipReason | 'stale'
  err?: string
  /** Given up because nothing came. */
  stall?: boolean
  /** The connection failed, not the service. */
  net20?: boolean
  retries72?: number
  status?: number
  /** The services that the relay has asked, and how each failed. */
  legs?: LegReport[]
  /** The same for people, as the relay puts it. */
  told?: string
  remedy?: string
  /** Until then all that could answer want to be left alone. */
  restsUntil?: number
}

/** A row of the one table of legs. */
export interface Leg {
  id: LegId
  /** How much of the context it gets: 0 all of it, 2 a short history, 3 the question alone. */
  level: number
  /** The longest that one attempt may take, in milliseconds. */
  cap: number
  /** Its requests may hold what was read from files. */
  takesFiles?: true
  /** Answers with the model that was asked for, or not at all. */
  keepsModel?: true
  /** The relay's own walk has tried it as well, so it rests when that reports that all are spent. */
  behindRelay?: true
  streams?: true
  rides(walk: Walk): boolean
  ask(walk: Walk, call: ModelCall): Promise<Answer>
}

/** What calls without an answer have cost a turn so far, in all its walks together. */
export interface Spent {
  calls: number
  ms: number
}

export interface Win {
  value: string
  provider: LegId
  level: number
  /** Missing for fixed replies, which are never continued. */
  leg?: Leg
  payload?: Payload
  finish?: string
}

/** One way through the legs, from its first to its last attempt. */
export interface Walk {
  chat: Chat | null
  generation: Generation | null
  /** Ends it. */
  stop: AbortSignal | null
  adapters: Adapters
  context: TurnContext
  /** When it started; its 90 and 150 seconds count from here. For a model that is alone, its latest sign. */
  t0: number
  onText?: (text: string) => void
  /** Nobody could answer in the place of the model that is asked first, so it gets all the time that it needs. */
  isAlone: boolean
  /** Nobody else is left to ask, so services that rest are asked as well. */
  wakesAll: boolean
  attempts: Attempt[]
  spent: Spent
  result: Win | null
  /** The model that the chat's agent wants. */
  agentModel: string
  /** As the chat's agent wants it. */
  temperature: number | null
  /** The relay has said that all its legs are spent. */
  exhausted76: boolean
  /** The one model that may answer has failed. */
  pinnedDown76: boolean
  missingKey138: 'key' | 'endpoint' | null
  /** How the user's own model failed last. */
  ownFailure: { leg: 'custom' | 'vault87'; code72: string; status: number } | null
  /** The first answer in which a model declined: better than none, when no other comes. */
  declined: string
}

// The context

export interface ContextRequest {
  chat?: Chat | null
  /** The turn that it is for, whose recalled facts and passing wishes count. */
  generation?: Generation | null
  userPrompt: string
  fileCtx?: string
  filesStay?: boolean
  toolCtx?: string
  /** What comes with the question for a model that looks at pictures; then it also sees those of earlier messages. */
  pictures?: readonly Picture[] | undefined
  systemFull: string
  /** What no model may miss, also where it gets a shorter prompt. */
  wishes?: string
  /** Study notes, for the main answer of a turn alone. */
  studyCtx91?: string
}

/** Assembled once for each turn. Each leg gets its own rendering of it, by `serializeFor72`. */
export interface TurnContext {
  chat: Chat | null
  generation: Generation | null
  question: string
  systemFull: string
  wishes: string
  summary: string
  summaryClean: boolean
  /** The messages before the question, without hidden ones. */
  prior: Message[]
  messagesFull: ModelMessage[]
  finalUserText: string
  olderObs31: string
  keyFacts176: string
  fileCtx: string
  /** The next question will come with the same files in the same words. */
  filesStay: boolean
  toolCtx: string
  toolFileDerived: boolean
  /** Missing for a model that sees none. */
  pictures?: readonly Picture[] | undefined
  chatTainted: boolean
  /** How many characters of the talk the model that is to answer gets. */
  room?: number
  /** How to ask for a tool, where the model can't get them in the form made for that. */
  toolsInWords?: string
  /** What the user may have ordered, told in words to every model. */
  orders?: string
}

// What a turn knows of its models. Two turns may be answering at once, so none of it stands anywhere else.

declare module '#core/generation' {
  interface Generation {
    /** Those of the question, for a model that looks at pictures: each call of the turn brings them. */
    pictures?: readonly Picture[]
    /** All that the model has read that was asked last. */
    told?: string
    /** Of the latest walk. */
    attempts72?: Attempt[]
    /** Said under an answer that was given without the whole context. */
    statusNote72?: string
    /** "For this reply only". */
    turnShift76?: string
    spent?: Spent
    /** The model may call tools. Set around the turn's main call alone. */
    armed48?: boolean
    /** What the words of the message speak for, named once more beside the question. */
    likely?: readonly import('#wishes/wish').Wish[]
    /**
     * Those that it may call, and how a model is told of them that gets them in words. What the app can be ordered to do is
     * told to every model in words.
     */
    offered48?: { tools: ToolDeclaration[]; inWords: string; orders?: string }
    /** What it called. Whoever runs them takes them away. */
    toolCalls48?: ToolCall[]
    thinking129?: string
    /** What the message was blocked for; the reply is a fixed one then. */
    moderation157?: string
    /** Who gave the latest answer, where the relay said so. */
    answeredBy?: Pick<Answer, 'leg' | 'model' | 'movedTo' | 'movedFrom'>
    /** Only the first call of a turn walks again after a passing failure. */
    hasAsked87?: true
    /** A service has asked for a pause, after which the turn goes on by itself. */
    pausedUntil?: number
    /** A node may take this turn over. */
    nodeOffer86?: NodeOffer
  }
}

export interface NodeOffer {
  turnMsgId20: string
  model: string
  pin: boolean
  /** Its base address. */
  node: string
}
