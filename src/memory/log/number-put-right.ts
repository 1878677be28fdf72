import { amountsIn } from '#rules/records/amounts'
import { says, said as words } from '#wishes/said'

interface PutRight {
  wrong: number
  right: string
  /** The message, as if the right number had been said at once. */
  text: string
}

/** "14 quid on petrol, no 41, can't type": whoever corrects a number in the same breath has spent it once. */
function putRightIn(message: string): PutRight | null {
  const parts = message.split(/(?<=[,;.!–—])\s+(?!\d)/)
  for (const [at, part] of parts.entries()) {
    const { lead = '', right = '' } = instead.exec(part)?.groups ?? {}
    const [wrong, ...others] = right && at > 0 ? amountsIn(parts[at - 1]!) : []
    const isPutRight = words(lead).pieces.every(({ marks }) => marks.size > 0) && says(lead, 'no', 'mend')
    if (!wrong || others.length > 0 || !isPutRight) continue
    const said = withNumber(parts[at - 1]!, right)
    return { wrong: wrong.value, right, text: [...parts.slice(0, at - 1), said, ...parts.slice(at + 1)].join(' ') }
  }
  return null
}
const instead = /^(?<lead>(?:[\p{L}'’]+[,\s]+){1,3})(?<right>\d+(?:[.,]\d+)?)(?!\d)\s?(?:\p{L}{0,6}|\p{Sc})[\s.,;!]*$/u

const withNumber = (text: string, number: string) => text.replace(/\d+(?:[.,]\d+)?/, number)

export const withNumberPutRight = (message: string): string => putRightIn(message)?.text ?? message

/** The same of what a weak model has written down: it takes the number that came first. */
export function writtenRight(written: string, message: string): string {
  const found = putRightIn(message)
  const [only, ...others] = amountsIn(written)
  return found && only?.value === found.wrong && others.length === 0 ? withNumber(written, found.right) : written
}
