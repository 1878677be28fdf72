import type { ProductOffer } from '#rules/pages/shop-offer'
import type { Reach } from '#rules/safety/reach'
import type { OutsideName } from '#rules/wire/outside'

/**
 * What the page and the relay say to one another: for each route what it takes, then what it gives. What belongs to one
 * matter, as tasks or models do, stands in a file of its own beside this one.
 */

export interface Refused {
  ok: false
  /** A sentence for people. */
  error: string
  code?: string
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
   * only by the voice that comes along. `keyed`: the relay's own model is served by somebody for a key, and is no small one on
   * the user's machine.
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
 * GET `/lost-browser`: how many chats the server keeps of another browser on this very machine, which may have lost its
 * data. POST puts them among those of whoever asks, with all its tasks, connected services and saved logins. Both know nothing on other machines.
 */
export interface LostBrowser {
  ok: true
  chats: number
  /** When that browser was last here. */
  seenAt: number
}

export interface LostBrowserTaken {
  ok: true
  /** What is connected now. */
  services: string[]
}

/**
 * POST `/api/sessions/active` takes `{chatId}`, GET gives `{ok, chatId}`: the chat that the user has open, on whichever of
 * the paired devices. POST `/api/events` takes `{type, chatId, title, at}` for each event of a chat, and gives nothing.
 */
export interface OpenChat {
  ok: true
  chatId: string | null
}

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
  /** Where it may go, if others may have had a say in it. Without this, anywhere. */
  reach?: Reach
}
