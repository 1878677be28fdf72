import { oneLine, safely, textOf } from '#rules/text'

/** A reply shorter than this may well come twice: "6" is often the answer. */
export const REPEAT_MIN = 12

/**
 * Emoji with all that hangs on them: colours of skin, joined figures, flags. Joiners elsewhere belong to the spelling
 * of Persian or Hindi words, and the signs for copyright and trade marks are read out.
 */
const emoji =
  /(?![©®™])\p{Extended_Pictographic}(?:\uFE0F|\p{Emoji_Modifier}|[\u{E0020}-\u{E007F}]|\u200D\p{Extended_Pictographic})*|\p{Regional_Indicator}|\p{Emoji_Modifier}|\uFE0F|\u20E3/gu

export function speakable(text: string): string {
  return oneLine(textOf(text).replace(emoji, ''))
}

/** Strips each line of what only the eye needs. */
function proseLine(line: string): string {
  const content = line.trim()
  if (content.startsWith('|') && content.endsWith('|')) return ' '
  return line
    .replace(/^#{1,6}\s+/, '')
    .replace(/^\s*[-*+]\s+/, '')
    .replace(/^\s*\d+[.)]\s+/, '')
}

type Marks = readonly (readonly [mark: RegExp, kept: string])[]

/** Applied to the whole text, in this order. Each pattern stops at the next opening mark: hostile text costs no more. */
const blockMarks: Marks = [
  [/```[\s\S]*?```/g, ' '],
  [/~~~[\s\S]*?~~~/g, ' '],
  [/`[^`]*`/g, ' '],
  [/!\[([^[\]]*)\]\((?:[^()]|\([^()]*\))*\)/g, '$1'],
  [/\[([^[\]]*)\]\((?:[^()]|\([^()]*\))*\)/g, '$1'],
]

/** Applied once the lines are bare, so that a bullet is not taken for emphasis. */
const inlineMarks: Marks = [
  [/(\d ?)\*(?= ?\d)/g, '$1×'],
  [/\*\*([^*]+)\*\*/g, '$1'],
  [/\*(?!\s)([^*]+)(?<!\s)\*/g, '$1'],
  [/__([^_]+)__/g, '$1'],
  [/~~([^~]+)~~/g, '$1'],
  [/https?:\/\/[^\s)]*/gi, ' '],
  [/\[[A-Z][A-Z0-9 _-]{2,}\]/g, ' '],
]

/** The spoken form of a reply: its prose alone. It only strips; cutting speech into pieces is the reader's work. */
export function speechText(text: string): string {
  return safely(() => {
    const prose = strip(text ?? '', blockMarks)
      .split('\n')
      .map(proseLine)
      .join('\n')
    return speakable(strip(prose, inlineMarks))
  }, '')
}

function strip(text: string, marks: Marks): string {
  return marks.reduce((rest, [mark, kept]) => rest.replace(mark, kept), text)
}

/** What may be spoken before a tool runs: after its marker the reply may change direction. */
export function speechFlush(reply: string): string {
  return safely(() => speechText(reply.slice(0, reply.match(/\[TOOL|\[called |Tool use:/)?.index)), '')
}

export interface StreamFilter {
  /** True once `isRepeatOfPrevious` has found a repeat. */
  readonly droppedRepeat: boolean
  /** Answers what may be shown now. */
  push(chunk: string): string
  flush(): string
  isRepeatOfPrevious(reply: string): boolean
}

const HOLD_BACK = 90

/**
 * For one reply: holds back a tag that a chunk cut in two and drops the lines in which the model tells of its own tool
 * calls. Lines of code stay, whatever they look like: "[dependencies]" is part of the file.
 */
export function createStreamFilter(previous: string): StreamFilter {
  let held = ''
  let droppedRepeat = false
  let fence = ''
  let unfinished = ''

  const keepsLine = (part: string, index: number, parts: string[]) => {
    const inCode = fence !== ''
    const line = unfinished + part
    const ended = index < parts.length - 1
    if (ended) fence = fenceAfter(line, fence)
    unfinished = ended ? '' : line
    return inCode || !echo.test(part.trim())
  }
  return {
    get droppedRepeat() {
      return droppedRepeat
    },
    push(chunk) {
      const text = held + (chunk ?? '')
      held = /[<[][^<>[\]`]*$/.exec(text.slice(-HOLD_BACK))?.[0] ?? ''
      return text
        .slice(0, text.length - held.length)
        .split('\n')
        .filter(keepsLine)
        .join('\n')
    },
    flush() {
      const rest = held
      held = ''
      return rest
    },
    isRepeatOfPrevious(reply) {
      const answer = oneLine(textOf(reply))
      if (answer.length < REPEAT_MIN || answer !== oneLine(textOf(previous))) return false
      droppedRepeat = true
      return true
    },
  }
}

const echo = /^(?:\[[^\]\r\n]{0,80}\]|Tool use:[^\r\n]{0,120})$/

/** The fence that is open after a line, or nothing. */
function fenceAfter(line: string, open: string): string {
  const [, marks = '', rest = ''] = /^\s*(`{3,}|~{3,})(.*)$/s.exec(line) ?? []
  if (!marks) return open
  if (open) return marks.startsWith(open) && !rest.trim() ? '' : open
  return rest.includes('`') ? '' : marks
}
