import type { Cause } from './causes'

/**
 * Many a button asks for one thing after the other: “/photo/6”, “/photo/7”. The page may say that the seventh books, but not how far one has come. So whoever
 * reads the next press is told what it will send, and if it sends just that, nobody has to read it once more.
 */
export interface NextNumber {
  /** Reads `lines` as what that press has sent. */
  note(cause: Cause, lines: readonly string[]): void
  /** What that press will send if its numbers go on by the same steps as at the two presses before it, each in its lines. */
  after(cause: Cause): string[][]
  forget(): void
}

interface Pressed {
  at: number
  sent: readonly (readonly string[])[]
}

/** Of a gallery that asks for more than that at once, the rest is read. So is what is too long to be told: its number may stand at the end. */
const mostTold = { requests: 5, letters: 500 }

export function openNextNumber(): NextNumber {
  /** By the name of a control its latest presses, the last one first. Of “Page 3” the number counts on as well. */
  const presses = new Map<string, readonly Pressed[]>()
  const pressesOf = ({ label }: Cause) => presses.get(formOf([label])) ?? []
  return {
    note(cause, lines) {
      const now = momentOf(cause)
      const sent = pressesOf(cause).find(({ at }) => at === now)?.sent ?? []
      const others = pressesOf(cause).filter(({ at }) => at !== now)
      presses.set(formOf([cause.label]), [{ at: now, sent: [...sent, lines] }, ...others.slice(0, 2)])
    },
    after(cause) {
      // Nobody is told of anything else before it is done.
      if (cause.kind !== 'press') return []
      const [last, older] = pressesOf(cause).filter(({ at }) => at !== momentOf(cause))
      return (last?.sent ?? [])
        .flatMap((lines) => goneOn(lines, last!, older))
        .filter((lines) => lines.join('\n').length <= mostTold.letters)
        .slice(0, mostTold.requests)
    },
    forget: () => presses.clear(),
  }
}

/** Whoever reads on in a list gets its next page by that. */
const momentOf = ({ at, since }: Cause) => since?.at ?? at

/** Nothing where no number has changed. */
function goneOn(lines: readonly string[], last: Pressed, older: Pressed | undefined): string[][] {
  const alike = ({ sent }: Pressed) => sent.filter((one) => formOf(one) === formOf(lines))
  const before = older && alike(older)[alike(last).indexOf(lines)]
  if (!before || before.join('\n') === lines.join('\n')) return []
  const steps = numbersIn(lines).map((number, place) => number - numbersIn(before)[place]!)
  return [lines.map((line) => line.replace(aNumber, (number) => `${Number(number) + steps.shift()!}`))]
}

/** A longer one is a name. */
const aNumber = /(?<![\p{L}\d])\d{1,9}(?![\p{L}\d])/gu
const formOf = (lines: readonly string[]) => lines.join('\n').replace(aNumber, '#')
const numbersIn = (lines: readonly string[]) => (lines.join('\n').match(aNumber) ?? []).map(Number)
