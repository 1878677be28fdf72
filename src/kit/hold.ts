/** For a press that is held. The click that ends it means nothing more. */
export function onHold(root: HTMLElement, time: number, act: (target: Element) => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const end = () => clearTimeout(timer)
  root.addEventListener('pointerdown', ({ target }) => {
    end()
    timer = setTimeout(() => {
      swallowClick()
      act(target as Element)
    }, time)
  })
  for (const type of ['pointerup', 'pointercancel', 'pointerleave']) root.addEventListener(type, end)
}

/** Not every device sends one, so the next press ends the wait for it. */
function swallowClick(): void {
  const waiting = new AbortController()
  const { signal } = waiting
  const options = { capture: true, once: true, signal }
  window.addEventListener('click', (event) => event.stopImmediatePropagation(), options)
  window.addEventListener('pointerdown', () => waiting.abort(), options)
}
