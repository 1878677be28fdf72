export interface Stretch {
  /** Code with the fences around it; one that is never closed runs to the end. */
  fenced: boolean
  text: string
}

/** The fenced code of a text and what stands between it. Joined again, the stretches are the text. */
export function stretches(text: string): Stretch[] {
  const marks = marksIn(text)
  const closing = closingMarks(marks)
  const result: Stretch[] = []
  let done = 0
  for (let place = 0; place < marks.length; place += 1) {
    const { start } = marks[place]!
    place = closing(place)
    const end = marks[place]?.end ?? text.length
    result.push({ fenced: false, text: text.slice(done, start) }, { fenced: true, text: text.slice(start, end) })
    done = end
  }
  result.push({ fenced: false, text: text.slice(done) })
  return result.filter((stretch) => stretch.text)
}

/** The same, with the short code in a line as code too. */
export function codeAndProse(text: string): { isCode: boolean; text: string }[] {
  return stretches(text).flatMap(({ fenced, text }) =>
    fenced
      ? { isCode: true, text }
      : text.split(/(`[^`\n]+`)/).map((piece, at) => ({ isCode: at % 2 === 1, text: piece })),
  )
}

/** Three or more backticks or tildes in a row. */
interface Marks {
  sign: string
  start: number
  end: number
  /** They begin a block of lines; others stand around a few words, or are no fence. */
  opens: boolean
  closes: boolean
}

const lead = /^[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)?$/

function marksIn(text: string): Marks[] {
  let lineStart = 0
  return text.split('\n').flatMap((line) => {
    const found = Array.from(line.matchAll(/`{3,}|~{3,}/g))
    const leads = found[0] !== undefined && lead.test(line.slice(0, found[0].index))
    const marks = found.map(({ 0: run, index }, place): Marks => {
      const end = index + run.length
      // Models also close a fence right behind the code. After a blank, as in "/// ```", it belongs to the code.
      const isBehindCode = /\S/.test(line[index - 1] ?? ' ')
      return {
        sign: run[0]!,
        start: lineStart + index,
        end: lineStart + end,
        opens: leads && found.length === 1,
        closes: place === found.length - 1 && ((leads && place === 0) || isBehindCode) && !line.slice(end).trim(),
      }
    })
    lineStart += line.length + 1
    return marks.filter(({ sign, opens }) => sign === '`' || opens)
  })
}

/**
 * Finds the marks that close a fence: as many as have opened it, or more. So a fence can hold a shorter one, and a
 * program can speak of one.
 */
function closingMarks(marks: readonly Marks[]): (open: number) => number {
  const next = (open: number, fits: (one: Marks) => boolean) => {
    const { sign, start, end } = marks[open]!
    let place = open + 1
    while (place < marks.length) {
      const one = marks[place]!
      if (one.sign === sign && one.end - one.start >= end - start && fits(one)) break
      place += 1
    }
    return place
  }
  return (open) => next(open, marks[open]!.opens ? ({ closes }) => closes : () => true)
}

/** Marks around a block of code that nothing in the text can close. */
export function fenceFor(text: string): string {
  const longest = Math.max(2, ...Array.from(text.matchAll(/`{3,}/g), ([run]) => run.length))
  return '`'.repeat(longest + 1)
}

export function inFence(text: string, tag: string = ''): string {
  const fence = fenceFor(text)
  return `${fence}${tag}\n${text}\n${fence}`
}
