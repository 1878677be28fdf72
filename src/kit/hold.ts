import { onPresses } from '#kit/presses'

/** For a press that is held. */
export function onHold(root: HTMLElement, time: number, act: (target: Element) => void): void {
  onPresses(root, ({ target }) => ({ hold: { after: time, act: () => act(target as Element) } }))
}
