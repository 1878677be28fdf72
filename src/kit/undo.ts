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
  words: string
  /** What is said once it has been taken back, where "Taken back" before the words would mean the opposite. */
  back?: string
  goBack(): unknown
}

/** What "undo that" in a chat means. It outlasts its notice, unless it can't be taken back any more. */
let latest: Undoable | null = null

export function latestUndo(): Undoable | null {
  return latest
}

/** For what has a way back of its own on the screen. In a chat it stays open. */
export function noteUndo(words: string, goBack: () => unknown): void {
  latest = { at: Date.now(), words, goBack }
}

interface More extends Pick<Undoable, 'back'> {
  /** Called once it can't be taken back any more. */
  over?: () => void
  /** What the user has said to have it done: the button speaks the same language as the words. */
  said?: string
}

/** Says what was done, with the way back beside it. */
export function offerUndo(words: string, goBack: () => unknown, { over, back, said = '' }: More = {}): void {
  const forget = () => {
    if (latest === own) latest = null
  }
  const act = () => {
    forget()
    return goBack()
  }
  const end =
    over &&
    (() => {
      forget()
      over()
    })
  const { press, tell } = offerDeed(words, kitSays(said)('undo'), act, end)
  void isKeptSince(Date.now() - justNow).then((isKept) => isKept || tell(kitSays(said)('notSaved')))
  const own = { at: Date.now(), words, goBack: press, back }
  latest = own
}

/** A notice with a button, for a while. The answer does as a press on it does, also later. */
export function offerDeed(words: string, label: string, act: () => unknown, over?: () => void): Offered {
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
  const press = () => {
    isOver = true
    takeAway(notice)
    return act()
  }
  notice.querySelector('button')!.addEventListener('click', press)
  addToast(notice)
  return { press, tell }
}

interface Offered {
  press(): unknown
  /** Puts other words beside the button. */
  tell(words: string): void
}
