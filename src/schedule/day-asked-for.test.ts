import { expect, test, vi } from 'vitest'
import { dayOfList, isSpanAlone } from '#schedule/day-asked-for'

test.each([
  ['tomorrow', true],
  ['vandaag', true],
  ['내일', true],
  ['next week', true],
  // A model that is to show all reminders writes this where others have a name.
  ['all', false],
  ['dentist', false],
])('whether “%s” is a stretch of days: %s', (name, isSpan) => expect(isSpanAlone(name)).toBe(isSpan))

test.each([
  'What is on the 15th of next month?',
  '来月15日の予定は？',
  '다음 달 15일 일정 알려줘',
  '下个月15号有什么安排？',
])('“%s” asks for a day of that month', (question) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 5, 10, 12) })
  expect(new Date(dayOfList(question)!.from).getMonth()).toBe(6)
  vi.useRealTimers()
})
