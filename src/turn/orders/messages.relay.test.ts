/*
 * Plays sampled rows of a table of messages through whole turns, with a small scripted model in
 * place of a real one, and compares what came of each with what the row wants. Each round starts
 * the app anew, takes a snapshot of reminders, notes and log, says the message, and lets `done`
 * name the deeds from what differs and from what the chat holds. Orders that were missed may make
 * up a tenth, deeds that nobody asked for may not occur. A second test looks at the size and the
 * stable beginning of what a model is sent.
 */
import { expect, test } from 'vitest'
import '#agents/offers'
import '#browser/offers'
import '#builder/offers'
import '#connectors/offers'
import '#documents/offers'
import '#photos/offers'
import '#schedule/offers'
import '#settings/offers'
import '#studio/offers'
import '#voice/offers'
import { openChat, state } from '#core/state'
import { addFact } from '#memory/facts/facts'
import { lifeLog98List } from '#memory/log/life-log'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { rowsIn, sampleOf } from '#turn/samples.fixture'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isLearning, isWrittenAnew } from '../../../tests/support/model-server'
import { filled, smallModel } from '../../../tests/support/small-model'
import table from '../../wishes/messages.tsv?raw'

const around = wholeTurns()

/** Each tells what people say, and what they want by it. */
const messages = sampleOf(rowsIn<[language: string, text: string, wants: string]>(table), 4).filter(
  ([, , wants]) => wants !== 'picture',
)

/**
 * Whole entries as JSON, so an entry that was edited counts as new, and one that was removed
 * leaves no trace in the comparison.
 */
const kept = () => [...schedulerMirrorRead20(), ...state.notes74, ...lifeLog98List()].map((one) => JSON.stringify(one))

/** What has come of a message, by what is there that wasn't before. */
function done(before: readonly string[]): string {
  const { messages, conv20 } = openChat()!
  // What is said of it stands in the language of the message.
  const { intent, memory } = conv20?.lastUnderstanding20 ?? {}
  const isNew = (one: object) => !before.includes(JSON.stringify(one))
  const notes = state.notes74.filter(isNew)
  const isList = ({ text }: { text: string }) => text.startsWith('- ')
  const deeds = [
    ...schedulerMirrorRead20()
      .filter(isNew)
      .map(() => 'reminder'),
    ...notes.map((note) => (isList(note) ? 'list' : 'note')),
    notes.length === 0 && intent === 'note_action' && 'list',
    (lifeLog98List().some(isNew) || intent === 'log_action') && 'log',
    messages.some(({ lookedUp }) => lookedUp?.type.startsWith('weather')) && 'weather',
    intent === 'browser_lifecycle' && 'open',
    memory?.action === 'remember' && 'remember',
    memory?.action === 'forget' && 'forget',
  ]
  // Sorted, as the wanted deeds are too, so a reminder and a list give "list + reminder" whichever
  // was made first. No deed at all reads "answer".
  return deeds.filter(Boolean).sort().join(' + ') || 'answer'
}

test('of what people say, nine in ten get what they want with a mediocre model at home', {
  timeout: 300_000,
}, async () => {
  const missed: string[] = []
  const unasked: string[] = []
  for (const [language, text, wants] of messages) {
    around.startAnew()
    addFact('The user has a sore knee', { source: 'user', chatId: null })
    around.models.reset()
    const before = kept()
    // A row that wants "answer" or "private" gives the model nothing to order, so whatever is done
    // there comes from the app.
    const orders = wants === 'answer' || wants === 'private' ? [] : wants.split(' + ').map((name) => filled(name, text))
    around.models.when(
      (one) => isAnswering(one) || isWrittenAnew(one),
      (one) => smallModel(one, text, orders),
    )
    await around.say(text)
    const [got, wanted] = [done(before), wants === 'private' ? 'answer' : wants.split(' + ').sort().join(' + ')]
    // "private" is compared like "answer", but also fails when any request of that turn was one to
    // learn from it.
    const isLearnt = wants === 'private' && around.models.asked.some(isLearning)
    if (got === wanted && !isLearnt) continue
    const line = `${language}: ${text} → ${got}`
    if (wanted === 'answer') unasked.push(line)
    else missed.push(line)
  }
  // Of 200 messages, 20 may miss what was wanted.
  expect(missed.length, missed.join('\n')).toBeLessThanOrEqual(messages.length / 10)
  expect(unasked, unasked.join('\n')).toEqual([])
})

test('a greeting costs it 700 tokens at most, and the next turn only what is new', async () => {
  around.models.when(isAnswering, 'Hi!')
  await around.say('Hello')
  await around.say('I slept badly', openChat()!.id)
  const [first = '', second = ''] = around.models.asked
    .filter(isAnswering)
    .map(({ messages }) => messages.map(({ content }) => content).join('\n'))
  // Four characters are counted as one token, so the first request must stay below 2800
  // characters.
  expect(first.length / 4).toBeLessThan(700)
  // The second request must repeat the first to the letter and only add to its end: a changed word
  // anywhere in the earlier part breaks this.
  expect(second.startsWith(first)).toBe(true)
})
