import { late } from '#core/late'
import { isAnswering, runningGenerations } from '#core/running'
import { state } from '#core/state'
import { isKeptSince } from '#core/storage'
import { html, paint } from '#kit/markup'
import { takeAway } from '#kit/notices'
import { kitSays } from '#kit/says'
import { addToast, dismissButton } from '#kit/toasts'

const shownFor = 10_000
/** In milliseconds: a change is told right after it. */
const justNow = 1000
/** So many letters take three lines at most beside the button on a phone. */
const mostBeside = 60

interface Undoable {
  at: number
  /** Where it was ordered, or done by hand: “undo” in another chat means something else. */
  chatId: string | null
  words: string
  /** What is said once it has been taken back, where "Taken back" before the words would mean the opposite. */
  back?: string
  /** Done on a screen, and so told in English. */
  isByHand?: true
  /** What has come of its message is noted, and can be taken back without this. */
  isNoted?: true
  /** Something is gone, and whoever says “no, the other one” wants it back. */
  deletes?: true
  goBack(): unknown
}

/** What "undo that" in a chat can mean, the latest last. It outlasts its notice, unless it can't be taken back any more. */
let open: Undoable[] = []
/** Each holds what it has changed, as it was. */
const mostOpen = 12
/** When that was done which is taken back by now, and when it went back: whoever has ordered either has changed nothing. */
let takenBack: number[] = []

interface Undone {
  at: number
  /** What is said once it is there again. */
  words: string
  bringBack(): unknown
}

/** What an undo has deleted that the user may want all the same. */
let undone: Undone[] = []

export function noteUndone(words: string, bringBack: () => unknown): void {
  const own = {
    at: Date.now(),
    words,
    bringBack: () => {
      undone = undone.filter((one) => one !== own)
      return bringBack()
    },
  }
  undone = [...undone, own].slice(-mostOpen)
}

export const undoneSince = (from: number): readonly Undone[] => undone.filter(({ at }) => at >= from)

export function latestUndo(chatId?: string): Undoable | null {
  const isElsewhere = (one: Undoable) => chatId && one.chatId && one.chatId !== chatId && state.chats[one.chatId]
  return open.findLast((one) => !isElsewhere(one)) ?? null
}

/** All that was done within a time and can still be taken back, the latest first: they go back in that order. */
export function undosOf(from: number, until: number): Undoable[] {
  return open.filter(({ at }) => at >= from && at <= until).reverse()
}

export function wasTakenBack(from: number, until: number): boolean {
  return takenBack.some((at) => at >= from && at <= until)
}

/** For what has a way back of its own on the screen. In a chat it stays open. */
export function noteUndo(words: string, goBack: () => unknown): void {
  const own = remember({ words, goBack: () => takeBack(own, goBack) })
}

function remember(about: Omit<Undoable, 'at' | 'chatId'>, chatId = state.currentChatId): Undoable {
  const own = { ...about, at: Date.now(), chatId }
  // Once the clock was set back, what was done before would seem to belong to the messages that follow.
  open = [...open.filter(({ at }) => at <= own.at), own].slice(-mostOpen)
  return own
}

/** What a message has ordered is done there, also while the user looks at another chat. */
function chatAtWork(): string | null {
  const { currentChatId: shown } = state
  return isAnswering(shown) ? shown : (runningGenerations().at(-1)?.chatId ?? shown)
}

function forget(undo: Undoable): void {
  open = open.filter((one) => one !== undo)
}

function takeBack(undo: Undoable, goBack: () => unknown): unknown {
  forget(undo)
  takenBack = [...takenBack, undo.at, Date.now()].slice(-2 * mostOpen)
  return goBack()
}

interface More extends Pick<Undoable, 'back' | 'isNoted' | 'deletes'> {
  /** Called once it can't be taken back any more. */
  over?: () => void
  /** The chat has promised something that holds no longer: it says so. */
  isPromised?: true
  /** What the user has said to have it done: the button speaks the same language as the words. */
  said?: string
}

/** Says what was done, with the way back beside it. */
export function offerUndo(
  words: string,
  goBack: () => unknown,
  { over, back, isNoted, deletes, isPromised, said = '' }: More = {},
): void {
  const end =
    over &&
    (() => {
      forget(own)
      over()
    })
  const act = () => takeBack(own, goBack)
  const tellChat = () => {
    const chat = isPromised && back && state.chats[own.chatId ?? '']
    if (chat) void late.postAssistant20?.(chat, back)
  }
  const { press, tell } = offerDeed(words, kitSays(said)('undo'), act, end, tellChat)
  void isKeptSince(Date.now() - justNow).then((isKept) => isKept || tell(kitSays(said)('notSaved')))
  const own = remember(
    { words, back, isNoted, deletes, goBack: press, ...(!said && { isByHand: true }) },
    said ? chatAtWork() : undefined,
  )
}

/** A notice with a button, for a while. The answer does as a press on it does, also later. `pressed` follows a press alone, unless that has failed. */
export function offerDeed(
  words: string,
  label: string,
  act: () => unknown,
  over?: () => void,
  pressed?: () => void,
): Offered {
  const notice = document.createElement('div')
  notice.className = 'notice'
  notice.setAttribute('role', 'status')
  paint(
    notice,
    html`<span dir="auto"></span><button type="button" class="button quiet">${label}</button>${dismissButton}`,
  )
  const tell = (words: string) => {
    notice.querySelector('span')!.textContent = words
    notice.classList.toggle('long', words.length > mostBeside)
  }
  tell(words)
  let isOver = false
  const end = () => {
    if (isOver) return
    // Whoever has come to its button with the keys is about to press it.
    if (notice.contains(document.activeElement)) {
      return notice.addEventListener('focusout', () => setTimeout(end), { once: true })
    }
    isOver = true
    notice.remove()
    over?.()
  }
  setTimeout(end, shownFor)
  // Of two things that were deleted one after the other, the second hides the way back of the first.
  const former = shown?.isOpen() ? shown : undefined
  const own = { notice, isOpen: () => !isOver && !notice.dataset.closing }
  shown = own
  const press = () => {
    isOver = true
    takeAway(notice)
    if (shown === own && former?.isOpen() && !former.notice.isConnected) {
      shown = former
      addToast(former.notice)
    }
    return act()
  }
  notice.querySelector('button')!.addEventListener('click', async () => {
    if ((await press()) !== false) pressed?.()
  })
  addToast(notice)
  return { press, tell }
}

/** The latest notice with a button, also once another hides it. */
let shown: { notice: HTMLElement; isOpen(): boolean } | undefined

interface Offered {
  press(): unknown
  /** Puts other words beside the button. */
  tell(words: string): void
}
