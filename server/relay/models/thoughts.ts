import type { Piece } from './piece'

const opening = '<think>'
const closing = '</think>'

/**
 * Many local models write their thoughts into the answer, between tags at its very beginning. They come out as thoughts,
 * also when a tag is cut between two pieces.
 */
export class Thoughts {
  #stage: 'beginning' | 'thoughts' | 'gap' | 'answer' = 'beginning'
  #held = ''

  take({ content, ...piece }: Piece): Piece {
    const { thoughts, answer } = this.#part(content ?? '', piece.finish_reason !== undefined)
    const reasoning = (piece.reasoning_content ?? '') + thoughts
    return { ...(answer && { content: answer }), ...piece, ...(reasoning && { reasoning_content: reasoning }) }
  }

  /** What was held back, when the answer ended on what could have been a tag. */
  end(): Piece {
    return this.take({ finish_reason: '' })
  }

  #part(content: string, isEnd: boolean): { thoughts: string; answer: string } {
    const found = { thoughts: '', answer: '' }
    let text = this.#held + content
    this.#held = ''
    if (this.#stage === 'beginning') {
      const start = text.trimStart()
      if (start.startsWith(opening)) {
        this.#stage = 'thoughts'
        text = start.slice(opening.length)
      } else if (opening.startsWith(start) && !isEnd) {
        this.#held = text
        return found
      } else this.#stage = 'answer'
    }
    if (this.#stage === 'thoughts') {
      const end = text.indexOf(closing)
      if (end < 0) {
        const kept = isEnd ? 0 : endThatMayBegin(closing, text)
        this.#held = text.slice(text.length - kept)
        found.thoughts = text.slice(0, text.length - kept)
        return found
      }
      found.thoughts = text.slice(0, end)
      text = text.slice(end + closing.length)
      this.#stage = 'gap'
    }
    if (this.#stage === 'gap') {
      text = text.trimStart()
      if (text) this.#stage = 'answer'
    }
    found.answer = text
    return found
  }
}

/** How many of the last signs could be the beginning of the tag. */
function endThatMayBegin(tag: string, text: string): number {
  for (let length = Math.min(tag.length - 1, text.length); length > 0; length -= 1) {
    if (text.endsWith(tag.slice(0, length))) return length
  }
  return 0
}
