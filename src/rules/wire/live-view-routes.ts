import type { Refused } from '#rules/wire/relay-routes'
import type { VaultAnswers, VaultProof } from '#rules/wire/vault-routes'

/**
 * What the page and the live-view worker say to one another: for each route what it takes, then what it gives. All are
 * POST with JSON unless marked, with the headers of the relay. Whatever fails gives `BrowserRefused`.
 *
 * The worker drives a real browser. A profile keeps its sign-ins, a session is one tab in it, and `targetId` names that
 * tab. A page that opens another one in a new window is covered by it in the same tab: going back, or the new window
 * closing itself, brings the first one to light again. What a browser asks in a window of its own ("Delete this?") covers
 * the page in the same way: it is seen, read and clicked like any page.
 */
export interface BrowserRefused extends Refused {
  code?: BrowserRefusal
  /** When to try again, in milliseconds from now. */
  retryAfterMs?: number
}

/** Why an element can't be pressed, where a notice or a window is in its way. */
export const coveredControl = 'Something else lies over that control.'

export type BrowserRefusal =
  /** There is no such session any more, or it is somebody else's. */
  | 'SESSION_GONE'
  /** No Chromium was found, or it doesn't start. `error` says how to get one. */
  | 'NO_BROWSER'
  /** As many pages are open as this machine bears. */
  | 'TOO_MANY'
  /** A private or local address, or one that is no page of the web. */
  | 'ADDRESS'
  /** The page didn't load, or didn't answer in time. */
  | 'PAGE'
  /** The site has let its visitor wait for as long as the worker does. */
  | 'SLOW'
  /** The element that was meant is no longer there. */
  | 'ELEMENT'
  /** The request itself makes no sense. */
  | 'BAD_REQUEST'
  | 'NOT_FOUND'
  | 'UNSUPPORTED'
  /** A saved login: the device can't prove that the vault is its own, or has none for the site. */
  | 'VAULT_PROOF'
  | 'NO_LOGIN'
  /** The page belongs to another site than the login, or wants to send the password to one. */
  | 'OTHER_SITE'
  /** There is no sign-in on the page. */
  | 'NO_FORM'
  /** The site wants a code or a link that it has sent to the user. */
  | 'needs_you'

/** GET `/limits`. A browser on this very machine has no share of a day that could be used up. */
export interface BrowserLimits {
  ok: true
  budgetUsed77: number
  budget: { cap: number; refuseAt: number }
  limits: { usedBrowserTimeSeconds: number; engines: Record<string, unknown> }
  /** Hosted browsers that could stand in. */
  engines: Record<string, boolean>
  /** Whether pages can be opened here. If not, `reason` says why, and how they could: a sentence for people. */
  browser: {
    ready: boolean
    reason: string
    /** The page that plain words are searched with, as its `q`. Empty when they are no search here. */
    search: string
  }
}

/** The same as the page reads it: other workers than ours say less. */
export type Limits = { [Part in keyof BrowserLimits]?: Partial<BrowserLimits[Part]> }

/** `/session` opens a page. Plain words as `url` search the web. An empty `url` opens an empty tab. */
export interface SessionToOpen {
  url: string
  /** Without one: "shared". Letters, digits, "_" and "-". With ":nobody" behind it the page has no sign-ins, and leaves nothing. */
  profile?: string
  /** Of the page, in its own pixels, 320 to 1920 wide and 200 to 1920 high: a page as tall as a phone is read on a phone. 1280 × 800 without. */
  size?: { w: number; h: number /** 2 for screens with fine pixels, or the letters are blurred. */; density?: 1 | 2 }
  /** The language that the user writes in: what stands around a site's own questions is in it. That of their browser without. */
  tongue?: string
  /** Where the clocks of the user are: many pages write their hours in the time of whoever looks. Of a browser that starts for this session. */
  zone?: string
  /** Only these sites may learn there who the user is: at any other one the page goes on as nobody's. All may without this. */
  knownAt?: readonly string[] | undefined
  /** The session in which a site may have led to this address: that one may lead them back. */
  ledFrom?: string | null | undefined
  /** The user has named this very address, and gets it: else what a link there has done isn't done once more, and the page before it comes. */
  isNamed?: boolean
  consumer?: 'browser'
  needsActions?: boolean
  /** A wish from among the hosted engines. Only the browser of this machine is there. */
  engine?: string
}
export interface SessionOpened {
  ok: true
  sessionId: string
  targetId: string
  engine: string
  /** Where the page has led. */
  url: string
  title: string
  /** Whose sign-ins it has there. */
  profile?: string
  /** A small page with the moving picture alone, which takes clicks and keys. Its address holds for ten minutes. */
  liveViewUrl: string
}

/** `/failover` opens `url` in a fresh session in place of one that has ended or is stuck. */
export interface SessionToReplace {
  fromSessionId: string
  url: string
  /** Whose sign-ins the fresh one has: those of the old one without. */
  profile?: string
  tongue?: string
  zone?: string
  knownAt?: readonly string[]
}
export interface SessionReplaced extends SessionOpened {
  /** The sign-ins of the same profile were there. */
  stateRestored: boolean
}

/** `/view` gives a fresh address for the small page with the picture. `/close` takes the same and gives `{ok: true}`. */
export interface TabNamed {
  sessionId: string
  targetId?: string
}
export interface ViewRenewed {
  ok: true
  liveViewUrl: string
}

/** `/shot` takes `TabNamed`. Sizes are those of the page, in its own pixels: clicks are counted in them. */
export interface PagePicture {
  /** A data address: a JPEG. */
  image: string
  w: number
  h: number
}
export interface PictureTaken extends PagePicture {
  ok: true
}

/** The same with `held`, the number of a question: the part of the page that this is about. */
export interface PartToPicture extends TabNamed {
  held: number
  /** As it stands by now, and not as it was pressed. */
  isAnew?: boolean
}
export interface PartOfPicture extends PagePicture {
  /** The control that is asked about, or was pressed then, from the upper left corner of the picture. */
  pressed?: { x: number; y: number; w: number; h: number }
  /** Only what lies between these heights is meant. */
  only?: { from: number; to: number }
}
export interface PartPictured extends Omit<PartOfPicture, 'only'> {
  /** What isn't in view with it, from top to bottom. */
  above?: PartOfPicture[]
}

/**
 * GET `/stream?sessionId=&targetId=` gives events, each one line `data: ` with a `StreamedPicture` as JSON. A page that
 * stands still sends none, only lines that begin with ":". It ends with the session.
 */
export interface StreamedPicture extends PagePicture, PageState {}

/** `/act`: one of these in the tab. At most 64 KB, and 45 seconds unless it says more. */
export type BrowserAct = TabNamed & {
  /**
   * The assistant does it, and has typed this for its task so far. What the page then wants to send and may change
   * something waits for an answer: `state.held` names it. Without this the user does it, whose page never waits. `order` is
   * another one each time they have said what they want: what they refused before may be meant now. With `code` it only gets
   * on with a sign-in, for which the user has given a code. With `reads` somebody is there who can tell a mere look-up from what does
   * something: then nothing comes of a press before they have read the `clue`.
   */
  task?: {
    filled: readonly (readonly [field: string, text: string])[]
    order?: string
    code?: true
    reads?: true
    /** What its page only counts by, or goes on with, may wait unread until somebody needs it. */
    mayRest?: true
    /** They have ordered something there, and the page may lead on to whoever is paid. */
    isOrder?: true
    /** Only another site has named the address to which it goes, so it leads there as a link on that would. */
    isLed?: true
    /** What the pages of this tab had `shown` up to there is known. */
    upTo?: number
  }
  /** As with `/session`, until the user does something there themselves. */
  knownAt?: readonly string[]
} & (
    | { action: 'navigate'; url: string; isNamed?: boolean }
    | { action: 'back' | 'forward' | 'reload' | 'ping' | 'downloads' }
    /** With `url` it goes there first. */
    | { action: 'snapshot'; url?: string }
    /** The page gets another size, as when a window changes its own. As with `/session`. */
    | { action: 'resize'; w: number; h: number }
    /**
     * With `element`, the `i` of the latest snapshot, the control is found again wherever it is now. `elementText` alone
     * means whatever shows just these words, also what is no control.
     */
    | { action: 'click'; x?: number; y?: number; element?: number; elementText?: string }
    /** A mouse over the page, with its button or without: for what shows under it, for dragging, and for double clicks. */
    | { action: 'pointer'; kind: 'move' | 'down' | 'up'; x: number; y: number; count?: number; button?: 'right' }
    /** At most 4,000 characters. With a point or an `element`, that field is clicked first, and with `clearFirst` emptied. A text of several lines stays above what is added, unless that `replaces` it. */
    | {
        action: 'type'
        text: string
        x?: number
        y?: number
        element?: number
        elementText?: string
        clearFirst?: boolean
        replaces?: boolean
      }
    /** Enter, Tab, Backspace, ArrowDown, Control+A … */
    | { action: 'key'; key: string }
    /** In pixels, down when positive. At `x` and `y` where something smaller than the page is to be scrolled. */
    | { action: 'scroll'; dy: number; dx?: number; x?: number; y?: number }
    /** Puts what `/upload` has taken into a file field: that `element`, or the one that the latest click has opened. */
    | { action: 'setfile'; element?: number | string; uploadId: string; name: string }
    /** An expression, or the body of a function that may await and return. It finds `input` there. */
    | { action: 'runcode'; code: string; input?: string }
    | { action: 'fetch-download'; url: string; name: string }
    /** What the page has written to its console since then, in milliseconds since 1970. */
    | { action: 'console'; since?: number }
    /** Until the page is loaded and nothing more comes, or this time is over. */
    | { action: 'waitready'; timeoutMs: number }
    /** The page is to believe that it is left for a moment: some tell their server only then. */
    | { action: 'lookaway' }
    /**
     * Lets out what is held, or not. "later": nobody has said no, so the page may ask for the same again. "look": it does no
     * more than that, and the same may go from now on. Not where it `isSure`. Of a press that `isAhead` two more: "seen" is a look as long
     * as not so much as a number changes there, and "pass" lets it be made unread, so that all that it sends is asked about, however late.
     */
    | { action: 'answer'; held: number; say: 'yes' | 'no' | 'later' | 'look' | 'seen' | 'pass' }
    /** Signs in with the login that is saved for this host, if the page belongs to it. The password never leaves the server. */
    | ({ action: 'login'; host: string } & VaultProof & SaidThere)
    /** The same with one that the user has just told. It is used for this page, and kept nowhere. */
    | ({ action: 'login'; host: string; username: string; password: string } & SaidThere)
  )

/** Beside a sign-in: all that somebody has read there (`printsOn`), and what is ticked and the user doesn't want. */
export interface SaidThere {
  said?: readonly string[]
  unwanted?: readonly string[]
}

/** What every action gives; the interfaces below stand for what some give beside it. */
export interface Acted {
  ok: true
  state: PageState
  /** Only for a task that says what it knows already. */
  shown?: ShownSince
}

/** What pages have shown, line by line as it was drawn, each line once: also what has stood there while nobody asked, and has gone by now. */
export interface ShownSince {
  upTo: number
  pages: ShownPage[]
}
export interface ShownPage {
  url: string
  lines: string[]
}

export interface SavedFile {
  name: string
  url: string
  at: number
}

export interface PageState {
  /** Empty for an empty tab. */
  url: string
  title: string
  /** Whose sign-ins it has. */
  profile?: string
  /** It is nobody's since a page of the user has led to this address, at a site that may not know them. */
  ledTo?: string
  /** Only while a click has opened a file field that still waits for its file: send it with `setfile`. */
  wantsFile?: { accept: string; multiple: boolean }
  /** How many files the session has got from its pages. `downloads` names them. */
  downloaded?: number
  /** Some are still on their way. */
  downloading?: true
  /** Only in the user's own Chrome, where files come to its downloads. */
  saved?: SavedFile[]
  /** What the page wants to send, and the user has to say yes to. To the page the net is slow meanwhile. */
  held?: HeldSending[]
  /** It only counts by what it wants to send besides, or goes on with what it had begun to say. That waits until somebody asks for it. */
  rests?: true
  /** What the page would send after the latest press, had the user not said no to it. `answer` lifts that, or says no more of it. */
  stayed?: StayedSending
  /** The latest that has left the page. */
  sent?: SentSending[]
  /**
   * After the presses for this order the page has told its site more than `sent` lists, if only that somebody is there or what was typed.
   * So nobody can say that nothing was sent.
   */
  hasSaidMore?: true
}

/** What something would do that waits for the user's yes. */
export interface Asked {
  /** What it comes of, where nothing stands on it. */
  way: 'open' | 'scroll' | 'typing' | 'press' | 'page'
  label: string
  does: 'deletes' | 'sends' | 'acts'
  to: string
  /** The site that it comes from, if that is another one. */
  from: string
  /** What is sent, what it costs, or what stands beside the control. */
  lines: string[]
  /** Of these, what the page says since the press, though it sends that only when it is left: some thank at once. */
  early?: string[]
}

export interface HeldSending {
  id: number
  /** What was pressed. */
  label: string
  /** Those two presses, where either may have begun it. */
  either?: readonly [earlier: string, latest: string]
  /** For the user, with all that is sent. */
  question: string
  /** What the question is made of, for other languages. An older extension doesn't tell. */
  asked?: Asked
  /** Another one of the same kind may hold something else. */
  kind: string
  /** One yes does for all of this kind. */
  isForAll?: true
  /**
   * What stands around the control and has stood there before, and what is sent, all in the words of the page. Whoever can read it may know
   * whether it is a mere look-up, and what else belongs to an order.
   */
  clue?: string
  /** It is called an order and nothing else, or was refused before: the user is asked, whatever anybody reads there. */
  isSure?: true
  /** By its address it only shows something, and all that has to be read is what the press does there. */
  isShown?: true
  /** The page sends nothing there but what somebody has read as harmless before, or with the press. */
  isKnown?: true
  /** Only another page is asked for, and by a link, or by the page itself. */
  isPage?: true
  /** The site has only counted the press so far, with nothing that says what it was. */
  isCount?: true
  /** Its own site gets nothing by it but another page asked for: all else only tells others, who don't answer, as those do who record visits. */
  isRecorded?: true
  /** Its site hears when it was sent and nothing else, so it can't know which hour was pressed. */
  saysOnlyWhen?: true
  /** It lies on a picture or a drawing, which may say what it does. */
  isPictured?: true
  /** Nothing was pressed yet: what comes of it might leave by a way that nobody could hold. */
  isAhead?: true
  /** The press may tell its site something by ending a socket or a stream of news, and nobody can hold that. */
  mayHangUp?: true
  /** So often something else has stood there when it was to be pressed, or by itself, after somebody had read it. */
  changes?: number
  /** The page wants to send this by itself, some time after the press or behind it: what it says by now may tell what that does. */
  isByPage?: true
  /** The same, after the user has said yes to the press: what the page has said since then may be something else. */
  isSince?: true
  /** The page has said the same before it was pressed, and since then its numbers only count on. */
  hasBegun?: true
  /** The page goes on sending it by itself with the next numbers, and one answer holds for these as well. */
  isRepeated?: true
  /** The user has said yes to the press, and only what goes along says more than they were told. */
  isMore?: true
  /** Another site would get to know by it who the user is, or perhaps only what they look for. The press itself has gone its way. */
  isGivenAway?: true | 'perhaps'
  /** Nothing is to be sent, but this site learns who the user is. After a no they are nobody there. */
  entry?: string
  /** Whoever was paid leads them there, which the shop hasn't told: it may only say that all is done, in whatever language. */
  isWayBack?: boolean
  /** What has become of the very same before: the user has said no to it, or it was let out. “next”: the press sends several things, of which one has left. */
  before?: 'denied' | 'taken' | 'refused' | 'unclear' | 'next'
  /** The control in an earlier order of the user: they had said no to what it would have sent, and this sends that. */
  declined?: string
}

export interface StayedSending {
  /** For `answer`. */
  id: number
  /** Of the control that was refused, or else the address. */
  label: string
}

/**
 * What has left the page since the assistant pressed something there, the latest last. Left out is what only counts visits
 * or keeps in touch.
 */
export interface SentSending {
  /** That of the question, where there was one. */
  id: number
  /** What was pressed before it. Empty where an address was opened. */
  label: string
  /** The host that got it. */
  to: string
  /**
   * "deed" went out after a yes of the user. Of a "look" somebody has read that it only asks for something, leads on or can be undone.
   */
  weight: 'deed' | 'look'
  /** By its address it only shows something, and the user has said yes to what the press does. Something else of it may have done that. */
  isShown?: true
  /** What the user was asked. Empty where nobody was. */
  question: string
  /** What the site has answered. Null while it hasn't, and 0 where none comes, as over a socket, or one that leaves open whether it was done. */
  status: number | null
  /** It was not refused. */
  isTaken: boolean
  /** A link was followed, or something fetched: it may have done something, or only have shown a page. */
  isLink?: true
  /** The sentences in an answer made of data, line by line. Empty for a page, which shows its own. */
  says: string
}

/** `answer`: "again" when the page had given up. The same press then asks nothing. */
export interface HeldAnswered extends Acted {
  came: 'out' | 'again' | 'dropped'
}

export interface SnapshotTaken extends Acted {
  snapshot: PageSnapshot
}

export interface PageSnapshot {
  url: string
  title: string
  /** What can be seen of the page's text, line by line. */
  text: string
  /** What is drawn beside that, such as words that a style has written. */
  painted?: string
  /** What of it stands in a frame of another site. */
  framed?: { host: string; text: string }[]
  /** A window of the browser, such as “Sure?” above “Cancel” and “OK”. Who asks, and its buttons, are our words. */
  isQuestion?: true
  /** What the pages say that have opened this one in a window of its own: the shop below its bank. */
  behind?: { host: string; text: string }[]
  textTruncated: boolean
  textChars: number
  headings: string[]
  /** What stands between the page and whoever reads it. */
  walls: { password: boolean; login: boolean; captcha: boolean; payment: boolean }
  elements: PageElement[]
  totalElements: number
  elementsTruncated: boolean
  viewport: { w: number; h: number }
  /** The page gave its text alone. */
  degraded: boolean
  /** Only where the site has no such page, or failed to make it: 404, 500 … */
  status?: number
  /** Only of a tab in the user's own Chrome: places in it hold for this reading. */
  snapshotVersion?: number
  /** In the user's own Chrome: when they have clicked or typed there last. */
  userAt?: number
}

export interface PageElement {
  i: number
  tag: string
  type?: string
  text: string
  role?: string
  ariaLabel?: string
  placeholder?: string
  href?: string
  /** Never that of a password field. */
  value?: string
  /** The same for all controls of one form. */
  form?: string
  /** Of two buttons beside one another the one that is "set", and the one that is "left", as only their looks tell. It may as well be the main one of two. Of more the "one" that looks otherwise. */
  looks?: string
  /** The number that lies beside it or over its corner, as on a cart. */
  count?: string
  /** What a browser would fill in: “code” is one that the site has sent. Some pages call any field so, to keep it empty. */
  fill?: string
  /** The middle of its box in the viewport, and the size. */
  x: number
  y: number
  w: number
  h: number
  interactable: boolean
  disabled?: boolean
}

/** `type`, and `click` at a point: the field that has the keys now, or null when there is none. */
export interface Typed extends Acted {
  focused: { tag: string; type: string } | null
}

/** `waitready`. `isComing`: the page still has no answer to what the latest press has asked for. */
export interface Rested extends Acted {
  isComing?: true
}

/** `pointer`: how a mouse looks there, as in styles. */
export interface Pointed extends Acted {
  cursor: string
}

/** `setfile`. */
export interface FileSet extends Acted {
  set: boolean
  reason?: string
}

/** `runcode`: text stays as it is, everything else comes as JSON. */
export interface CodeRun extends Acted {
  result: string
}

/** `downloads` of the session. */
export interface DownloadsListed extends Acted {
  downloads: {
    /** Where the browser has it from. */
    url: string
    name: string
    state: 'running' | 'done' | 'failed'
    bytes: number
    type: string
    at: number
    /** It was asked for right after something was pressed, or is what stands at the address that was opened. */
    isPressed?: true
  }[]
}

/** `fetch-download`: where the app's own page finds the file, for 24 hours. */
export interface DownloadFetched extends Acted, FileParked {
  type: string
}

/** `console`. */
export interface ConsoleRead extends Acted {
  enabled: boolean
  entries: {
    level: 'error' | 'warning' | 'info' | 'log' | 'debug'
    kind: 'console' | 'error'
    text: string
    at: number
  }[]
  /** How many older ones were let go. */
  dropped: number
}

/** `login`. */
export interface SignedIn extends SnapshotTaken {
  loggedIn: boolean
  /**
   * The site has taken the name, and asks for the password now, or the page says or has set what isn't among `said`. The same `login` once more goes on.
   */
  isNext?: true
}

/** 25 MB, as much as a file may have that is attached in a chat. */
export const largestParked: number = 25 * 1024 * 1024

/** `/upload` keeps a file for a file field, for an hour or until `keepUntil`. `data` is Base64, of at most `largestParked` bytes. */
export interface FileToPark {
  name: string
  type: string
  data: string
  keepUntil?: number
}
export interface FileParked {
  ok: true
  id: string
  /** Whoever has this address can read the file. */
  url: string
  name: string
  bytes: number
}

/**
 * `/browser-history` takes this; GET `/browser-history?key=&q=` gives `VisitsFound`, the latest first, and
 * `/browser-history/clear` with the key alone forgets them all.
 */
export interface VisitToKeep {
  /** What all devices of the user share. */
  key: string
  url: string
}
export interface VisitsFound {
  ok: true
  items: { url: string; host: string; at: number }[]
}

/** `/tasks` takes this; GET `/tasks?key=` gives `TasksFound`, the latest first. */
export interface TaskToKeep {
  key: string
  task: { id: string }
}
export interface TasksFound {
  ok: true
  tasks: object[]
}

/** `/profile/known`: whether a site could tell by what lies in the profile who comes. It hears nothing of that. */
export interface ProfileToLookFor {
  profile: string
  urls: readonly string[]
  /** As for `/session`: its browser may start for this. */
  zone?: string
}
export interface ProfileLookedFor {
  ok: true
  isKnown: boolean
}

/** `/profile/clear` forgets the sign-ins of one profile, or of all when it is empty. Gives `{ok: true}`. */
export interface ProfileToClear {
  profile: string
}

/** `/profile/rename` takes the sign-ins along. Gives `{ok: true}`. */
export interface ProfileToRename {
  from: string
  to: string
}

/** `/browserbase/…`: the user's own sessions there. Only where the server has a key; the other two take `{sessionId}`. */
export interface HostedProjects {
  ok: true
  projects: { id: string; name: string }[]
}
export interface HostedReleased {
  ok: true
  released: true
}
export interface HostedView {
  ok: true
  /** Whoever has this address sees the page and can use it. */
  debuggerUrl: string
}

interface Done {
  ok: true
}

/** What each route gives, with a "?" where it is asked with a query. The page reads its answers so, and the worker can give nothing else. */
export interface LiveViewAnswers extends VaultAnswers {
  '/limits': Limits & Done
  '/session': SessionOpened
  '/failover': SessionReplaced
  '/view': ViewRenewed
  '/close': Done
  '/shot': PictureTaken & PartPictured
  '/act': Acted
  '/upload': FileParked
  '/browser-history': Done
  '/browser-history?': VisitsFound
  '/tasks': Done
  '/tasks?': TasksFound
  '/profile/known': ProfileLookedFor
  '/profile/clear': Done
  '/profile/rename': Done
  '/browserbase/projects': HostedProjects
  '/browserbase/session/release': HostedReleased
  '/browserbase/session/debug': HostedView
}
export type LiveViewAnswer<Path extends string> = Path extends keyof LiveViewAnswers
  ? LiveViewAnswers[Path]
  : Path extends `${infer Route extends '/browser-history' | '/tasks'}?${string}`
    ? LiveViewAnswers[`${Route}?`]
    : Done & Record<string, unknown>

interface ActAnswers {
  snapshot: SnapshotTaken
  type: Typed
  click: Acted & Partial<Typed>
  pointer: Pointed
  waitready: Rested
  setfile: FileSet
  runcode: CodeRun
  downloads: DownloadsListed
  'fetch-download': DownloadFetched
  console: ConsoleRead
  answer: HeldAnswered
  login: SignedIn
}
/** What `/act` gives for this action. */
export type ActAnswer<Action extends string> = Action extends keyof ActAnswers ? ActAnswers[Action] : Acted
