import type { ProductOffer } from '#rules/pages/offer'
import type { PageState } from '#rules/pages/page-state'
import type { StoredRule } from '#rules/time/schedule'
import type { OutsideName } from '#rules/wire/outside'

/** What the page and its servers say to one another: for each route what it takes, then what it gives. */

export interface Refused {
  ok: false
  /** A sentence for people. */
  error: string
  code?: string
}

/**
 * What POST `/chat` and the other model routes of the relay give when no model has answered. A streamed answer brings
 * lines that begin with ":" while a slow model is at work: whoever reads them needn't give up.
 */
export interface ModelsFailed {
  status: 'provider_error'
  code: string
  retryable: boolean
  /** For people: which server has failed, and how. Empty when none could be asked. */
  userMessage: string
  legs: { leg: string; code: string }[]
  /** When the first service wants to be asked again, in milliseconds since 1970. */
  soonestReset?: number
}

/** The code of `/chat` when the relay has no model of its own, but the key of a provider for its routes below. */
export const ASK_PROVIDER = 'ASK_PROVIDER'

/** GET `/model` of the relay: the model that answers by default. */
export interface ConnectedModel {
  ok: true
  /** Where it was set: by whoever runs the server, on the page, or nowhere, so that the usual address is tried. */
  from: 'environment' | 'page' | 'nowhere'
  url: string
  /** Empty: the first that the server offers. */
  name: string
  hasKey: boolean
  /** Whether this page may change it: only on the machine itself, and where the environment says nothing. */
  mayChange: boolean
  /** In the reply to GET: false when nobody has set a model and none was found at the usual address. */
  isThere?: boolean
}

/**
 * POST `/model`: tries the model and keeps it when it answers, which can take `PATIENCE.relay.trial`. The reply is a
 * `ConnectedModel` or a `ModelRefused`. DELETE `/model` forgets it and replies with the `ConnectedModel` of then.
 */
export interface ModelToConnect {
  /** Without one, the connected server stays, with its key: only its model changes. */
  url?: string
  key?: string
  name?: string
}

/** GET `/model/offered`: what the server of the connected model has. Empty when it doesn't tell. */
export interface ModelsOffered {
  ok: true
  models: string[]
}

/** GET `/sight?model=`: whether the model that would answer can look at pictures. Null when its server doesn't tell. */
export interface Sight {
  ok: true
  /** Empty when none can be asked. */
  model: string
  sees: boolean | null
  /** How many tokens it takes at once, where that is known. */
  context?: number
}

export interface ModelRefused extends Refused {
  code: 'SET_ELSEWHERE' | 'ADDRESS' | 'KEY' | 'NAME' | 'NO_ANSWER'
  /** The models that the server offers, when the name was wrong. */
  models?: string[]
}

/**
 * Who asks the live-view worker for something of one device's vault. POST `/vault/token` takes it without the token, and
 * gives `VaultOpened`. Without a valid one, all other routes of the vault answer with 401 and the code "VAULT_PROOF".
 */
export interface VaultProof {
  vaultId: string
  vaultSession?: string
  vaultToken?: string
}
export interface VaultOpened {
  ok: true
  token: string
  expiresAt: number
}

/**
 * POST `/vault/add` keeps the login of a site, in place of an earlier one. `/vault/delete` takes the `host` alone. Both
 * give `{ok: true}`. `/vault/list` takes nothing of its own and gives `LoginsListed`: no route gives a password.
 */
export interface LoginToSave extends VaultProof {
  host: string
  username: string
  password: string
}
export interface LoginsListed {
  ok: true
  entries: { host: string; username: string }[]
}

/** POST `/custom/key/save` of the live-view worker; `/custom/key/delete` takes the proof alone. Both give `{ok: true}`. */
export interface CustomKeyToSave extends VaultProof {
  key: string
}

/** GET `/health` of the relay. */
export interface RelayHealth {
  ok: true
  backgroundJobs: boolean
  /** Whether commands and shells run here. If not, `reason` says why, and how they could: a sentence for people. */
  sessions: {
    enabled: boolean
    reason: string
    /** No command gets at anything but the files of its chat. */
    sandbox: boolean
    /** In characters, of one command. */
    longest: number
  }
  /**
   * Which legs and provider routes are set up, and `deepseekFiles`. `transcribe`: speech can be turned into text, and
   * `ownTranscribe`: by a server that was named for this alone. `ownSpeech`: text is spoken by such a server, and not
   * only by the voice that comes along.
   */
  providers: Record<string, boolean>
  /** The providers at which users can sign in to connect a service: this server is known there. */
  signIns: string[]
  /** A model that can't be had at the moment. */
  capacity: Record<string, 'adding' | 'soon'>
  /** What a leg keeps of the words that it gets, where that is known. */
  retention: Record<string, 'zero' | 'may-log' | null>
  /** Which of the services in `rules/wire/outside.ts` can be asked. */
  outside: Partial<Record<OutsideName, boolean>>
}

/**
 * GET and POST `/outside/NAME/…` give what the service answers at this path, with its status. Otherwise this, with 404
 * for a service that isn't set up, 429 and `Retry-After` where its allowance is used up, 504 after a timeout, and 502.
 */
export interface OutsideFailed {
  ok: false
  code: 'NOT_SET' | 'ADDRESS' | 'USED_UP' | 'TIMEOUT' | 'UNREACHABLE' | 'TOO_LARGE'
}

export interface UsageTotals {
  calls: number
  total_tokens: number
  prompt_tokens: number
  completion_tokens: number
}

/** GET `/usage?days=&model=` of the relay, for 1 to 30 days. */
export interface Usage {
  ok: true
  /** Of today alone, however many days were asked for. */
  totals: UsageTotals
  /** Of all these days together, by leg, then by model. */
  byModel: Record<string, Record<string, UsageTotals>>
  /** The oldest first, as "20261223" in UTC. */
  days: { day: string; totals: UsageTotals }[]
}

/** GET `/budgets` of the relay: today's calls of each leg. A limit that is not known is null. */
export interface Budgets {
  ok: true
  budgets: Record<string, { limit: number | null; spent: number; status: 'ok' | 'rate-limited' }>
}

/**
 * POST `/deepseek/messages` and `/anthropic/v1/messages` take the Messages body, `/openai/chat/completions` that of chat
 * completions, each with `purpose` and perhaps `route`. They give the provider's own event stream. A refusal has the
 * provider's status, `Retry-After` and `request-id`; a route that is not set up says 401 with this code.
 */
export interface RouteNotSetUp extends Refused {
  code: 'MISSING_CREDENTIAL' | 'NO_GROQ_KEY'
}

/** POST `/deepseek/files`; `data` is Base64. */
export interface FileToHandOn {
  filename: string
  mime: string
  data: string
  purpose: string
}
export interface FileHandedOn {
  ok: true
  file_id: string
}

/**
 * POST `/groq/transcribe` gives what is said in a piece of sound, and nothing where nobody speaks. A refusal has a
 * `code`: "NO_GROQ_KEY" where no such server is set up, else as in `ModelsFailed`.
 */
export interface SpeechToHear {
  /** Base64. */
  audio: string
  mimeType: string
  /** As in "fr-fr". Without it the server finds out. */
  language?: string
}
export interface SpeechHeard {
  text: string
}

/** POST `/tts` gives a WAV file of one form, whoever speaks: 24,000 samples a second, behind a header of 44 bytes. */
export interface TextToSay {
  /** Of which 4,000 characters are spoken. */
  text: string
  purpose: 'chat'
  /** As `serverVoice` in the library of voices. */
  voice: string
  /** As in "fr-FR". Without it the server finds out. */
  language?: string
}
export type SpeechMade = { ok: true /** Base64. */; audio: string; mime: string } | { ok: false; error: string }

/** GET `/deepseek/models`, `/openai/models` and `/anthropic/models`. What the provider doesn't tell is missing. */
export interface OfferedModels {
  ok: true
  models: { id: string; name: string; ctx?: number; maxTokens?: number; modalities?: string[] }[]
}

/** POST `/deepseek/tools/search`. */
export interface SearchToHandOn {
  query: string
  count: number
  need_content: false
  ori_question: string
  purpose: 'search'
}
export interface SearchHandedOn {
  results: { title?: string; url: string; snippet?: string; summary?: string }[]
}

/** POST `/deepseek/tools/fetch`; the text is Markdown. */
export interface PageToFetch {
  url: string
  purpose: 'fetch'
}
export interface PageFetched {
  text: string
  url?: string
}

/**
 * POST `/exec` takes `{command, timeoutMs, reach}`. Where commands are off it gives `CommandsOff`. With a `Reach`, its
 * programs get nowhere else.
 */
export interface CommandAnswer {
  /** It has ended in time, and with 0. */
  ok: boolean
  stdout: string
  stderr: string
  exitCode: number | null
  timedOut: boolean
  /** As in `ShellOutput`. */
  reached: boolean
}
export interface CommandsOff extends Refused {
  error: 'exec disabled' | 'sessions_unavailable'
  /** Why, and how that could be changed: a sentence for people. */
  reason: string
}

/**
 * POST `/api/sessions/start` takes `{sessionId, chatId, cwd, env, reach}` and opens the shell of a chat. POST `…/ID/input`
 * takes `{data}`: a command, or with `typed` a word for the program that runs. What began with a `reach` takes a new one
 * with each command. POST `…/ID/files` takes `{name, b64}` and puts
 * the file into the folder of the chat. POST `…/ID/stop` ends it with all its programs.
 * A shell that is gone says "nosession". GET `…/ID/output?since=` gives this, counted in characters.
 */
export interface ShellOutput {
  ok: true
  out: string
  /** To be asked from the next time, and how much there is. */
  next: number
  total: number
  cwd: string
  /** Of the latest command that has ended. */
  exitCode: number | null
  exited: boolean
  /** It waits for a command. */
  idle: boolean
  /** The program that runs waits for a word of the user. */
  asks: boolean
  /** It listens for others, so nobody need wait for its end. */
  serves: boolean
  /** The programs that still run beside it, by their commands. */
  programs: string[]
  /** Something may have come in from outside, which others have written. */
  reached: boolean
}

/**
 * POST `/check`, `/fetch-json` and `/fetch-text` take `{url}` and look at another site from the server; so do `/api/check`,
 * `/api/fetch_json` and `/api/fetch_text` of the site. A failure is told in `error`, with the status 200.
 */
interface Looked {
  ok: boolean
  /** After the redirects, without name and password. */
  url?: string
  /** 0 when nothing has answered. */
  status: number
  ms: number
  content_type?: string
  error: string | null
}

/** With `method: 'HEAD'` only the status is asked for. */
export interface AddressChecked extends Looked {
  snippet: string
  truncated?: boolean
}

export interface JsonFetched extends Looked {
  /** Null when it is too large to be given whole. */
  json?: unknown
  snippet?: string
}

/** GET `/fetch-pdf?url=` and `/fetch-video?url=` of the relay give the bytes of a PDF or an MP4 file, or JSON with a failure. */

/**
 * With `whole` the text of a long page isn't cut, with `markup` it comes with its tags, and with `direct` no service for reading pages is asked, where one is
 * set up.
 */
export interface TextFetched extends Looked {
  text?: string
  title?: string
  truncated?: boolean
  via?: string
  /** What a shop says of its product for machines. */
  offer?: ProductOffer | null
}

/**
 * POST `/watch/look` takes `{url, wish}`, reads the page as a watch does, and remembers it for one that begins now. It gives
 * `{ok, state, title, price, stock}`.
 */
export interface WatchLook {
  ok: boolean
  state: PageState
  title: string
  price: string
  stock: string
}

/**
 * POST `/scheduler/tasks` keeps something that is to be done at its time, and gives `{ok, task: FullTask}`. A device that
 * sends it once more, with the same `localId`, gets the same task. All tasks belong to the device that has made them and
 * to those that are paired with it.
 */
export interface TaskToKeep {
  /** "task", "watch" and "publish" are work; everything else is told. */
  kind: string
  rule: StoredRule | null
  /** The zone of the rule's times. */
  tz: string
  text: string
  name?: string
  /** Given back as it came. `chatId` is the chat that it is told in. */
  extra?: Record<string, unknown>
  quiet?: boolean
  /** The moment of a one-off, in milliseconds since 1970, as are all times here. */
  scheduledAt?: number
  /** Its id on the device. */
  localId?: string
}

/** PATCH `/scheduler/tasks/ID` takes these and gives `{ok, task}`. `done` closes a promise, or its latest time. */
export interface TaskChange extends Partial<Pick<TaskToKeep, 'text' | 'name' | 'rule' | 'tz' | 'scheduledAt'>> {
  enabled?: boolean
  done?: boolean
}

/** GET `/scheduler/tasks/ID` gives it as `{ok, task}`. */
export interface FullTask {
  id: string
  /** Its id on the device that has made it; empty for what has no copy there. */
  localId: string
  enabled: boolean
  kind: string
  rule: StoredRule | null
  tz: string
  text: string
  name: string
  extra: Record<string, unknown>
  quiet: boolean
  nextFire: number | null
}

/** GET `/scheduler/tasks` gives `{ok, tasks, closed}`. */
export interface TaskRow {
  id: string
  localId: string
  /** The device that asks has made it, and no other one. */
  isOwn: boolean
  on: boolean
  name: string
  textPreview: string
  kind: string
  /** Its rule in words. */
  description: string
  chatId: string
  /** What several tasks have in common that are one thing to the user. */
  set: string
  firedAt: number | null
  nextFire: number | null
  /** "paused" by the relay itself after failures, "missed" for a one-off that nobody was there for; else empty. */
  status: string
  lastResult: string
  lastRun: number
  runs: number
  failCount: number
  missedAt: number
}

/**
 * GET `/lost-browser`: how many chats the server keeps of another browser on this very machine, which may have lost its
 * data. POST puts them among those of whoever asks, with all its tasks. Both know nothing on other machines.
 */
export interface LostBrowser {
  ok: true
  chats: number
}

/** A task that is over: told for the last time, or deleted, perhaps from another device. */
export interface ClosedTask {
  id: string
  closedAt: number
  how: 'told' | 'done' | 'removed'
}

/**
 * GET `/scheduler/due` gives `{ok, tasks, version}`: what has fired and was not reported by POST `…/ID/delivered`
 * `{firedAt}`. The version is another one as soon as the list of tasks has changed.
 */
export interface DueTask {
  id: string
  localId: string
  chatId: string
  kind: string
  /** The time that was meant, also when the relay was late. */
  firedAt: number
  text: string
  name: string
  /** What came of it, when the relay has done it by itself. */
  result?: string
}

/**
 * POST `/scheduler/tasks/ID/claim` takes `{firedAt, holder, isSeen}` and gives `{ok, claim}`, so that of all devices and
 * tabs one tells a firing: it's "yours" for a while, "held" by another one, "told" already, or still to come. Unless the
 * user looks at that page, or POST `…/ID/noticed` `{firedAt}` says that it was mentioned, the devices that want it get a
 * notification too. `/scheduler/due?seen=1` tells that the user looks at the page.
 */
export type Claim = 'yours' | 'held' | 'told' | 'later'

/**
 * POST `/api/sessions/active` takes `{chatId}`, GET gives `{ok, chatId}`: the chat that the user has open, on whichever of
 * the paired devices. POST `/api/events` takes `{type, chatId, title, at}` for each event of a chat, and gives nothing.
 */
export interface OpenChat {
  ok: true
  chatId: string | null
}

/**
 * POST `/jobs` takes `{type, payload, idempotency_key}` and gives the `JobRow`. The relay works on it while the app is
 * closed, and then keeps what has come of it for a week. A job belongs to the device that has sent it. GET
 * `/jobs?since=&limit=` gives `{jobs: JobRow[]}`, POST `/jobs/ID/wait` the row once it is over, after 25 seconds at the
 * latest, and DELETE `/jobs/ID` `{ok}`.
 */
export interface JobToDo {
  /** "research" and "file" are answered by a model, and so is "turn", for which somebody waits. */
  type: string
  payload: Record<string, unknown>
}
export type JobStatus = 'submitted' | 'running' | 'completed' | 'failed' | 'expired'
export interface JobRow {
  id: string
  type: string
  status: JobStatus
  /** Grows with each change of any job. */
  updated_at: number
  /** Why it has failed. */
  error: string
  chatId: string
}

/** GET `/jobs/ID/result`. With `?seen=1` the user looks at the page that asks, so no notification is needed. */
export interface JobResult {
  status: JobStatus
  result: string
  payload: Record<string, unknown>
  error: string
  /** What a model has written by now, and another number as long as it is at work. */
  soFar: string
  signs: number
}

/**
 * POST `/api/connectors/call` of the relay does one operation of a connected service, for the device that asks. POST
 * `/api/connectors/upload` takes the same as a form, with `params` in JSON and a `file`.
 */
export interface ServiceOrder {
  service: string
  op: string
  params: Readonly<Record<string, unknown>>
  /** An address. The default account, unless another is named. */
  account?: string
  /** It comes from a temporary chat, of which nothing is noted. */
  isTemporary?: boolean
}
export type ServiceAnswer = { ok: true; result: unknown } | ServiceRefused
export interface ServiceRefused {
  ok: false
  /** A code that the app has words for. After "no_answer" nobody knows whether a change was made. */
  error: string
  missing?: string
  address?: string
  /** In the words of the service. */
  detail?: string
}

/**
 * GET `/api/connectors/status?service=`, and POST `/api/connectors/key-verify` for a key that isn't kept yet. Refused
 * when nobody can tell at the moment.
 */
export type ServiceProof = ServiceProven | ServiceRefused
export interface ServiceProven {
  ok: true
  valid: boolean
  /** False when the service has no harmless read that would prove it. */
  probed?: boolean
  reason?: 'token_invalid' | 'not_configured' | 'not_connected'
  missing?: string
}
export interface ServiceStanding {
  email?: string
  scopeLevel?: 'read' | 'write'
  keyFingerprint?: string
  needs_reauth?: boolean
  /** Opens the service's screen in the app, where one signs in again. */
  repair_url?: string
}

/** GET `/api/connectors/accounts?service=`. */
export interface ServiceAccounts {
  ok: true
  accounts: { email: string; scopeLevel: 'read' | 'write'; default: boolean }[]
}

/** GET `/api/connectors/journal`: what was asked of connected services lately, the newest first. */
export interface ServiceJournal {
  ok: true
  entries: JournalEntry[]
}
export interface JournalEntry {
  service: string
  op: string
  /** What it was about, as it was asked for. */
  target: string
  /** "ok", or the code of a refusal. */
  outcome: string
  /** The last time, in milliseconds since 1970. */
  at: number
  times: number
}

/** GET `/api/gmail/permission?command=&account=`, for the commands "search" and "send". */
export interface MailPermission {
  ok: true
  scope_status: 'granted' | 'not_granted' | 'unknown'
  scopeLevel: 'read' | 'write'
  email: string
  needs_write: boolean
  scope_add_url: string
}

/** POST `/api/connectors/own-server` takes `{url, key?}`: how a server of the user's own has answered a greeting. */
export type OwnServerAnswer =
  | { ok: true; status: number; type: string; text: string }
  /** It can't be reached, or not in time. */
  | { ok: false; isLate: boolean }

/**
 * POST `/api/hosted-builds` puts a page online for everybody who has its address, and PUT `…/ID` puts another in its
 * place. Both give `{ok: true, id, url}`, or the error "too_large_for_worker" or "no_room" among others. DELETE `…/ID` takes it away,
 * POST `…/ID/rename` takes `{name}`. Only the device that has put it there may, and those that are paired with it.
 */
export interface PageToHost {
  name: string
  title: string
  /** The page with all that it needs inside. */
  html: string
  /** Others that it links to as "?page=about.html", by these names. */
  pages?: Record<string, string>
  /** Of the build that it comes from. */
  jobId: string
}

/** GET `/api/generate`: the models of pictures and videos that something is there for, by their ids. */
export interface PictureMakers {
  ok: true
  /** Who makes it, and with which model where it is another one: a server at home has its own. */
  models: Record<string, { by: string; model: string }>
  servers: Record<'image' | 'video', PictureMaker>
}

/** What makes pictures, or videos. */
export interface PictureMaker {
  /** For people: why nothing makes them. Empty when something does. */
  missing: string
  /** Its host. Empty where there is none. */
  address: string
  hasKey: boolean
  refusesKey?: boolean
  /** When its key was typed on the page. */
  since?: number | undefined
}

/**
 * GET `/makers/image` and `/makers/video`: the server that makes them. POST takes a `ModelToConnect`, looks whether that
 * server is there, and gives a `ConnectedMaker` or a `ModelRefused`; DELETE forgets it. `/makers/image/offered` gives its
 * `ModelsOffered`.
 */
export type ConnectedMaker = Omit<ConnectedModel, 'isThere'>

/** POST `/gen-media/drop` takes `{names}` of files and takes them away; for two days `/gen-media/back` brings them back. */

/**
 * POST `/api/generate/MODEL` and the `statusUrl` that it gives: how an order stands. With the same `Idempotency-Key` it
 * stays the same order. DELETE of its `statusUrl` ends it.
 */
export type GenerationState =
  | { status: 'queued' | 'processing'; statusUrl: string }
  | { status: 'completed'; images?: { url: string }[]; video?: string }
  | { status: 'failed' | 'nsfw' | 'canceled'; error?: string }

export interface GenerationFailed {
  error: { code: string; reason: string }
}
