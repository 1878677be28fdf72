import { isRecord } from '#rules/record'

const words = /person|people|human|face|facial|identity|biometric|surveillance|tracking|same individual/i
const names = /person|face|identity|biometric|surveillance|track/i

/** Whether an answer speaks of people. Nobody is recognised, compared or followed here, so one word too many is better than one too few. */
export function speaksOfPeople(value: unknown, level = 0): boolean {
  if (level > 10) return false
  if (typeof value === 'string') return words.test(value)
  if (Array.isArray(value)) return value.some((entry) => speaksOfPeople(entry, level + 1))
  return (
    isRecord(value) &&
    Object.entries(value).some(([name, member]) => names.test(name) || speaksOfPeople(member, level + 1))
  )
}
