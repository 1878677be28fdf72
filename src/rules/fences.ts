export interface Stretch {
  /** Code with the fences around it; one that is never closed runs to the end. */
  fenced: boolean
  text: string
}

const FENCE = '```'

/** The fenced code of a text and what stands between it. Joined again, the stretches are the text. */
export function stretches(text: string): Stretch[] {
  const pieces = text.split(FENCE)
  return pieces
    .map((piece, at) => {
      if (at % 2 === 0) return { fenced: false, text: piece }
      return { fenced: true, text: FENCE + piece + (at + 1 < pieces.length ? FENCE : '') }
    })
    .filter((stretch) => stretch.text)
}
