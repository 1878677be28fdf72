/**
 * What a question is about, as its user would see it, by the id of the card. It may show what nobody else should see, so it is in no saved chat, and gone with the
 * answer. Whoever loads the page anew is asked anew.
 */
const pictures = new Map<string, PictureBeside>()

export interface PictureBeside {
  /** Empty while nobody can see that page but the user, in the tab of this task. */
  image: string
  of?: string
  /** In its own pixels, so that its row has its height before it is loaded. */
  w: number
  h: number
  /** Above the page stands what was set in earlier steps. */
  hasSteps?: boolean
  /** The middle of the control that is meant, from the upper edge. */
  at?: number
}

interface Shown {
  id: string
  picture: PictureBeside | null
}

/** The question stands in each of them. */
const tabs = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('vexora-pictures')
tabs?.addEventListener('message', ({ data }: MessageEvent<Shown>) => keep(data))

export function pictureBeside(id: string): PictureBeside | null {
  return pictures.get(id) ?? null
}

export function showBeside(id: string, picture: PictureBeside | null): void {
  keep({ id, picture })
  tabs?.postMessage({ id, picture } satisfies Shown)
}

export function takeAway(id: string): void {
  if (pictures.has(id)) showBeside(id, null)
}

function keep({ id, picture }: Shown): void {
  if (picture) pictures.set(id, picture)
  else pictures.delete(id)
}
