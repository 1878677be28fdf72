import { layAside } from '#render/stood-still'

/** In milliseconds: the news of a press may come after what it has led to. */
const newsMs = 100
const tabMs = 300
/** Many an app asks for them once or twice as it comes. Whoever does so more often within this time takes them each time. */
const [insistsMs, asksAtStart] = [2000, 3]

/**
 * Whoever writes to Vexora goes on there. A page of somebody else could call the keys to itself at any moment, and keep what was meant for the chat.
 * Into it lead a press in it, and Tab.
 */
export function keepKeys(pressedIn: (frame: Element | null) => number | undefined): void {
  let [beganAt, tabbedAt] = [0, 0]
  const taken = new WeakMap<Element, number[]>()
  document.addEventListener('focusin', () => {
    beganAt = Date.now()
  })
  const noteTab = ({ key }: KeyboardEvent) => {
    if (key === 'Tab') tabbedAt = Date.now()
  }
  document.addEventListener('keydown', noteTab, true)
  document.addEventListener('focusout', ({ target }) => {
    const field = target as HTMLElement
    if (!field.matches('input, textarea')) return
    const look = (isLast: boolean) => {
      const frame = document.activeElement
      const pressedAt = pressedIn(frame)
      if (pressedAt === undefined || pressedAt > beganAt || Date.now() - tabbedAt < tabMs) return
      if (!isLast && frame!.matches(':hover')) return setTimeout(look, newsMs, true)
      const times = [...(taken.get(frame!) ?? []).filter((at) => at > Date.now() - insistsMs), Date.now()]
      taken.set(frame!, times)
      if (times.length > asksAtStart)
        layAside(frame as HTMLElement, 'This page wants what you type here. Show it again')
      field.focus({ preventScroll: true })
    }
    setTimeout(look, 0, false)
  })
}
