import type { Message } from '#core/records'
import type { PageState } from '#rules/wire/live-view-routes'

/** A page that is open in the browser: on screen, put aside for its chat, or in one of the two tabs. */
export interface LiveSession {
  sessionId: string
  /** The worker's name for the tab. */
  targetId: string | null
  engine: string
  url: string
  /** As the page calls itself. */
  title: string
  /** A small page with the moving picture. Its address holds for a few minutes from `mintedAt` on. */
  viewUrl: string
  mintedAt: number
  /** Sessions of one profile share their sign-ins. */
  profile: string
}

export interface Point {
  x: number
  y: number
}

/** Why no page has opened. */
export type NotOpened = 'address' | 'unsafe' | 'stopped' | 'busy' | 'spent' | 'page' | 'browser'

export type SlotName = 'a' | 'b'

/** Whose the page is. */
export interface Whose {
  /** The message whose task is followed; null for a page that the user has opened. */
  taskMsg: Message | null
  /** The message that carries the card of a page opened from the chat. */
  cardMsg: Message | null
}

/** Of the tab on screen `lv102` knows it better: here it's written when another one takes its place. */
export interface Slot extends LiveSession, Whose {}

/** The pages of one chat. */
export interface Strip {
  a: Slot | null
  b: Slot | null
  active: SlotName
}

/** An address on its way: until the page is there nothing else may say where it is. */
export interface Heading {
  url: string
}

export interface LiveView extends Omit<LiveSession, 'sessionId'>, Whose {
  /** Null while nothing is open. Set through `putOnScreen` and `takeOffScreen` alone, which keep the rest in step. */
  sessionId: string | null
  /** The chat that the session belongs to. */
  chatId: string | null
  /** The workspace is shown. The session lives on without it. */
  open: boolean
  /** The chats beside which it is shown; null before there is one. */
  openIn: Set<string | null>
  /** A page is being opened. */
  opening: boolean
  /** Why the latest page did not open, in a sentence. */
  lastOpenError42: string
  lastOpenFailed181: boolean
  /** The same for whoever says it in another language. */
  notOpened: NotOpened | null
  heading: Heading | null
  /** In pixels of the page, as are the sizes below. */
  lastTap: Point | null
  /** What is written in: the kind of the page's field that has the keys, as in "email". Null when there is none. */
  fieldType: string | null
  /** How many files its pages have sent. */
  downloaded: number
  /** A file field of the page was clicked, and waits for its file. */
  wantsFile: PageState['wantsFile'] | null
  /** What the page can't send without a yes, for which nobody asks in the chat. */
  stayed: PageState['stayed'] | null
  /** Pictures are shown, and not the small page at `viewUrl`. */
  frameMode: boolean
  /** Taps click. */
  tapMode13: boolean
  shotW: number
  shotH: number
  /** No picture has come for a while. */
  lost: boolean
  sessions77: Strip
  /** The server has ended the page on screen, since nobody had used it for a while. Its card waits until it is back. */
  gone: { cardMsg: Message | null; isComing: boolean } | null
}

/** Nothing of it is stored. */
export const lv102: LiveView = {
  sessionId: null,
  targetId: null,
  engine: '',
  url: '',
  title: '',
  viewUrl: '',
  mintedAt: 0,
  profile: '',
  chatId: null,
  taskMsg: null,
  cardMsg: null,
  open: false,
  openIn: new Set(),
  opening: false,
  lastOpenError42: '',
  notOpened: null,
  lastOpenFailed181: false,
  heading: null,
  lastTap: null,
  fieldType: null,
  wantsFile: null,
  stayed: null,
  downloaded: 0,
  frameMode: true,
  tapMode13: true,
  shotW: 0,
  shotH: 0,
  lost: false,
  sessions77: { a: null, b: null, active: 'a' },
  gone: null,
}

/** The session on screen as a record of its own. */
export function sessionOnScreen(): LiveSession | null {
  const { sessionId, targetId, engine, url, title, viewUrl, mintedAt, profile } = lv102
  return sessionId ? { sessionId, targetId, engine, url, title, viewUrl, mintedAt, profile } : null
}
