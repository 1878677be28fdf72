/*
 * Sends plain messages through whole turns and compares what they leave in the shared state, such
 * as reminders and notes, with what is expected. The stored rules are written out as text first,
 * so that plain strings are compared. The clock starts at a set afternoon, a Saturday, since words
 * such as “tomorrow” are counted from it. The rows of the table share one test, so each clears the
 * state of the one before.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#schedule/offers'
import { openChat, state } from '#core/state'
import { liveNotes } from '#memory/notes/notes'
import { twoDigits } from '#rules/time/calendar'
import type { StoredRule } from '#rules/time/schedule'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { rowsIn, sampleOf } from '#turn/samples.fixture'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isLearning, isSuggesting } from '../../tests/support/model-server'
import table from '../wishes/day.tsv?raw'

// What people say on an ordinary day, and what is there afterwards, word for word, without any model. Where nothing stands
// behind a message, a model has to read it: then nothing may have been done by its words. “>>” parts two messages.

const around = wholeTurns()
const now = new Date(2026, 11, 12, 14, 10).getTime()
const rows = sampleOf(rowsIn(table), 4)

// Just Date is faked, so what a turn waits for still runs on real timers, and the faked clock
// moves on with them.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now, shouldAdvanceTime: true }))
afterEach(() => void vi.useRealTimers())

/**
 * A rule with a date gives “2026-12-13 09:00”; its month is printed as it stands, so it counts
 * from 1. Another rule gives its days, its time, then step and skips: all seven days at nine are
 * “daily 09:00”. The skips may be one value or a list, hence the flattening.
 */
function timeOf(rule?: StoredRule | null): string {
  const { at, time, days, monthly_day, step, skips } = rule ?? {}
  const once = at && `${at.y}-${twoDigits(at.mo)}-${twoDigits(at.d)} ${twoDigits(at.h)}:${twoDigits(at.mi)}`
  const each = monthly_day ? `day ${monthly_day}` : days?.length === 7 ? 'daily' : `weekdays ${days}`
  const more = [step && `each ${step.count} ${step.of}s`, skips && `without ${[skips].flat().join()}`]
  return once ?? [each, time, ...more].filter(Boolean).join(' ')
}

const kept = () =>
  [
    ...schedulerMirrorRead20().map(({ rule, text }) => `${timeOf(rule)} | ${text}`),
    ...liveNotes(state.notes74).map(
      ({ title, text }) => `${title}: ${text.replace(/^- /gm, '').replaceAll('\n', ', ') || 'empty'}`,
    ),
    ...state.tracked104.list.map(({ title }) => `Task: ${title}`),
    ...state.facts.filter((fact) => !fact.startsWith('Preferred language')).map((fact) => `Fact: ${fact}`),
  ].join('; ')

test('what people say on an ordinary day is done by their words alone, or left to a model', {
  timeout: 900_000,
}, async () => {
  const wrong: string[] = []
  for (const [language, text = '', expected = ''] of rows) {
    around.startAnew()
    around.models.reset()
    around.models.when(() => true, 'All right.')
    vi.setSystemTime(now)
    state.notes74 = []
    for (const message of text.split(' >> ')) await around.say(message, openChat()?.id)
    const asked = around.models.asked.filter((one) => !isLearning(one) && !isSuggesting(one)).length
    // A row with nothing expected passes if a model was asked and nothing was kept: trimming then
    // leaves “by a model”. With no model asked and nothing kept it is “answered”, which such a row
    // counts as wrong.
    const found = asked > 0 ? `${kept()} by a model`.trim() : kept() || 'answered'
    if (found !== (expected || 'by a model')) wrong.push(`${language}: ${text} → ${found}`)
    state.currentChatId = null
  }
  expect(wrong.join('\n')).toBe('')
})

test('of two hours in one message the later one is meant second, and of two messages each has its own', async () => {
  vi.setSystemTime(new Date(2026, 11, 12, 7, 30))
  const setBy = async (...messages: string[]) => {
    around.startAnew()
    for (const message of messages) await around.say(message, openChat()?.id)
    state.currentChatId = null
    return schedulerMirrorRead20().map(({ rule }) => timeOf(rule).slice(11))
  }
  // At 7:30 three o’clock means 15:00, so the eight behind it becomes 20:00. In a message of its
  // own, eight is still ahead and stays 08:00.
  expect(await setBy('At 3 call Ben and at 8 feed the cat')).toEqual(['15:00', '20:00'])
  expect(await setBy('At 9 call Ben and at 11 feed the cat')).toEqual(['09:00', '11:00'])
  expect(await setBy('At 3 call Ben', 'At 8 feed the cat')).toEqual(['15:00', '08:00'])
})

// The second time takes over the day of the first, but “in 10 minutes” counts from now: 14:10
// gives 14:20 today.
test.each([
  [
    'Remind me tomorrow at 9 to water the plants and at 10 to take out the bins',
    ['2026-12-13 09:00', '2026-12-13 10:00'],
  ],
  ['Remind me at midnight to call Ann and at 11:30pm to lock the door', ['2026-12-13 00:00', '2026-12-12 23:30']],
  ['Remind me tomorrow at 9 to call Ann and at 3 to call Ben', ['2026-12-13 09:00', '2026-12-13 15:00']],
  ['Remind me every day at 9 to feed the cat and at 6 to feed the dog', ['daily 09:00', 'daily 18:00']],
  ['Remind me tomorrow at 9 to call Ann and in 10 minutes to call Ben', ['2026-12-13 09:00', '2026-12-12 14:20']],
])('“%s” means one day', async (message, times) => {
  vi.setSystemTime(now)
  await around.say(message)
  expect(schedulerMirrorRead20().map(({ rule }) => timeOf(rule))).toEqual(times)
})

test('what somebody has kept is told where no model is connected', async () => {
  await around.connect({ MODEL_URL: '' })
  await around.say('Remind me on thursday at 9 to go to the dentist')
  expect((await around.say('when is the dentist?', openChat()?.id)).content).toMatch(/dentist.*Dec 17.*9:00/is)
  await around.say('Note: the plumber is called Joe, 0770 900 123', openChat()?.id)
  // The next question is sent without a chat, so Joe has to come from what was kept, not from the
  // messages above.
  state.currentChatId = null
  expect((await around.say("what's the plumber called?")).content).toContain('Joe')
  expect((await around.say('when is the vet?', openChat()?.id)).content).not.toContain('dentist')
})
