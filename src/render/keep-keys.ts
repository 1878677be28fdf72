/** In milliseconds: the news of a press may come after what it has led to. */
const newsMs = 100
const tabMs = 300
/** Whoever takes the keys twice within this time takes them each time. */
const insistsMs = 2000

/**
 * Whoever writes to Vexora goes on there. A page of somebody else could call the keys to itself at any moment, and keep what was meant for the chat.
 * Into it lead a press in it, and Tab.
 */
export function keepKeys(pressedIn: (frame: Element | null) => number | undefined): void {
  let [beganAt, tabbedAt] = [0, 0]
  const takenAt = new WeakMap<Element, number>()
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
      if (Date.now() - (takenAt.get(frame!) ?? 0) < insistsMs) layAside(frame as HTMLElement)
      takenAt.set(frame!, Date.now())
      field.focus({ preventScroll: true })
    }
    setTimeout(look, 0, false)
  })
}

/** A frame that isn't shown can take nothing, and goes on as it was. */
function layAside(frame: HTMLElement): void {
  const button = document.createElement('button')
  button.className = 'button laid-aside'
  button.textContent = 'This page wants what you type here. Show it again'
  button.onclick = () => {
    frame.style.display = ''
    button.remove()
  }
  frame.style.display = 'none'
  frame.before(button)
}
