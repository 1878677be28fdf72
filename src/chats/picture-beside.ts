/**
 * What a question is about, as its user would see it, by the id of the card. It may show what nobody else should see, so it is in no saved chat, and gone with the
 * answer. Whoever loads the page anew is asked anew.
 */
const pictures = new Map<string, string>()

interface Shown {
  id: string
  picture: string
}

/** The question stands in each of them. */
const tabs = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('vexora-pictures')
tabs?.addEventListener('message', ({ data }: MessageEvent<Shown>) => keep(data))

export function pictureBeside(id: string): string {
  return pictures.get(id) ?? ''
}

export function showBeside(id: string, picture: string): void {
  keep({ id, picture })
  tabs?.postMessage({ id, picture } satisfies Shown)
}

export function takeAway(id: string): void {
  if (pictures.has(id)) showBeside(id, '')
}

function keep({ id, picture }: Shown): void {
  if (picture) pictures.set(id, picture)
  else pictures.delete(id)
}
