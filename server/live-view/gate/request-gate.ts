import type { Press } from '#rules/pages/press'
import type { Sending } from '#rules/pages/read-request'
import type { Said } from '#rules/pages/sent-all-the-time'
import type { Asked, HeldAnswered, HeldSending, SentSending, StayedSending } from '#rules/wire/live-view-routes'
import type { Shown } from '../act/press'
import type { Cause, KeptAway } from './causes'
import type { SayAhead } from './waiting-questions'
import type { Waiting } from './what-has-left'
import type { Refusals } from './what-was-refused'

/**
 * What one page may send. Whoever runs the page tells the gate what is done there, brings each request to `weigh`, and passes on the answers of the user. How
 * a request is stopped until then is each browser's own affair: this serves the one of the server, and the extension in the user's Chrome.
 */
export interface RequestGate {
  // What the assistant does there.

  /** Before each thing that the assistant does. What the page sends from then on is taken to come of it. */
  begin(press: Press): void
  /** The mouse sets out for the control. What the page sends until it is there may come of the mouse alone, and the press follow. */
  aim(): void
  /** Right before the control is pressed, which may be seconds after `begin`. Gives what stands there by now and no model has read. */
  touch(shown?: Shown): string
  /** What the assistant has pressed last. */
  latest(): Cause | undefined
  /** The page is a new window, and this press has opened it. */
  comeOf(cause: Cause | undefined): void
  /**
   * Asks about the latest press before it is made: what it leaves in the browser, such as a cookie, any later page may send. The question is the one in `held`
   * with `isAhead`. Where nobody has to be asked, `press` is let out at once. `news` is what has come up on the page since a model has read it.
   */
  foresee(press: Waiting, news?: string): void

  // Who has the page.

  /** The user does something there: nothing has to wait any more, and what has waited is dropped. `isPress`: not only a scroll or the like. */
  leave(isPress?: boolean): void
  /** The task is over, so no model reads there any more. The page may go on with what it says by itself, such as “still open”. */
  rest(): void
  /** The page is about to be closed. What it sends only now is dropped, since nobody has agreed to it. */
  end(): void
  /** The page is made to believe that it is being left, so that it sends now what it would only send then. */
  part(): void
  /** Another document has come, just now or at that time. */
  arrive(at?: number): void

  // What is known of the page.

  /** What the page has sent by itself before this gate was opened. */
  learn(own: readonly Said[]): void
  /** All that it has sent by itself so far, for the gate of the next page: each page of a site may ask for the same news. */
  said(): readonly Said[]
  /** The page has put this into the storage of its site, where its next page finds it, or into a cookie, which goes along with each request. */
  keep(text: string, isCookie?: boolean): void
  /** These words have stood in the page for a moment, and are gone. */
  pass(words: string): void
  /** All that `keep` was told, for the gate of the next page. */
  kept(): readonly KeptAway[]
  /** The cookies among these that tell of a press which no model has read. */
  cookiesUnread(): readonly KeptAway[]
  /** Those that have been set since `told`, and say anything. */
  cookiesSince(told: readonly KeptAway[]): readonly KeptAway[]
  /** The page asks its worker for this. The worker may send it much later. */
  ask(request: Sending): void
  /** This has left the page while nobody held its requests. It only helps to know what the page sends by itself. */
  overhear(read: () => Sending): void

  // What it wants to send.

  /** Lets the request out, drops it, or keeps it until there is an answer. */
  weigh(request: Sending, waiting: Waiting): void
  /** The request may still be refused, because it comes of something that the assistant did. */
  isOpen(request: Sending): boolean
  /** A file that is asked for now comes of a press. */
  bringsFile(): boolean
  /** The user has agreed to the latest press, and nothing has come of it so far. So a page that is asked for now is what they have agreed to. */
  isAgreedTo(): boolean
  /** The addresses of requests that wait unread, because nobody needs their answer. */
  resting(): readonly string[]
  /** Whether such requests may go on waiting. Else they are read like all others. */
  letRest(mayRest: boolean): void
  /** It is just being found out whether something has to be asked. */
  isWeighing(): boolean

  // Questions and answers.

  /** What waits for an answer. */
  held(): HeldSending[]
  /** The user has said yes to this in another frame of the page, which has a gate of its own. `isShown`: to the press itself. */
  hearYes(asked: Asked, isShown?: true): void
  /** The latest refused request that the page has tried again, where the user may have wanted it this time. */
  stayed(): StayedSending | undefined
  /** What has left after a press. */
  sent(): SentSending[]
  /** For this order of the user, the site has heard more after a press than `sent` lists. */
  hasSaidMore(): boolean
  /** “again”: the page had given up waiting, so the control has to be pressed once more. For that nobody is asked again. */
  answer(id: number, say: SayAhead): Promise<HeldAnswered['came']>
}

/** What the gate asks its browser about the page. */
export interface PageAround {
  /** Where the page is now. */
  addressNow?(): string
  /** What it says just now, with its windows. Null where it doesn't answer. */
  wordsNow?(): Promise<string | null>
  /** What it said as it was being left, since by then it answers nobody. */
  lastWords?(): string
  /** It is still loading, or was when it sent this request. */
  isLoading?(request?: Sending): boolean
  /** There is a new question, or something else to tell the user. */
  onNews?(): void
  /** Questions are numbered from here, so that no two pages use the same number. */
  firstId?: number
  refusals?: Refusals
  /** Its pages fetch this again and again by themselves, as a chat does that asks for news. */
  isBeat?(request: Sending): boolean
  /** Its site hears at once when the page ends a socket or a stream of news. Nobody can hold that, and it may be how one buys. */
  mayHangUp?(): boolean
  /** What `kept` gave for the pages before. */
  keptBefore?: readonly KeptAway[]
}
