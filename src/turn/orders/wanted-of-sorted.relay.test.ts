/*
 * Plays a model that turns a message into a table of orders, and checks whether these are done as
 * they stand, asked about once more or left undone. sorts scripts the replies for the next turn,
 * and a test with several turns calls it again in between. What was done is read from the notes,
 * reminders, log and goals, and the number of doubts tells whether an order went through without a
 * further question. The last tests let text of others into the chat and check that only what the
 * user meant gets through.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#schedule/offers'
import { noteBrought } from '#chats/writing/composer'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { todayKey104 } from '#memory/log/days'
import { lifeLog98List } from '#memory/log/life-log'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Asked, isRouting, isUnderstanding, isWrittenAnew } from '../../../tests/support/model-server'

// A model with a key sorts each message first, and orders by the table of wishes.

const around = wholeTurns()
/**
 * A question with these words asks about an order that the model has already made, before anything
 * is done.
 */
const isDoubt = ({ question }: Asked) => question.includes('[You order:')

function sorts(orders: readonly object[], more: object = {}) {
  // The reply for everything comes first because a later one goes before it. Tests that script a
  // reply after calling sorts rely on the same rule.
  around.models.when(() => true, 'Plain words.')
  around.models.when(isDoubt, 'No.')
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isUnderstanding, { json: { orders, ...more } })
}

const add = (what: string) => ({ wish: 'list', list: 'Shopping list', way: 'add', what })
const lists = () => state.notes74.map(({ text }) => text)

beforeEach(async () => around.connect({ MODEL_KEY: 'secret' }))

test('several wishes of one message are done after one call', async () => {
  // All three orders come from one reply. The weather writes nothing and must not keep the other
  // two from being done.
  sorts([add('cheddar, rye bread'), { wish: 'reminder', time: 'tomorrow 9:00', what: 'Ring Ben' }, { wish: 'weather' }])
  await around.say(
    'Please put cheddar and that nice rye bread on the list, and remind me at 9 tomorrow to ring Ben, ok',
  )
  expect([lists(), schedulerMirrorRead20().map(({ text }) => text)]).toEqual([['- cheddar\n- rye bread'], ['Ring Ben']])
  expect([around.models.asked.filter(isUnderstanding).length, around.models.asked.filter(isDoubt)]).toEqual([1, []])
})

test.each([
  ['dont add anything yet, just thinking: bread, butter, jam', add('bread, butter, jam')],
  ['how do reminders even work here?', { wish: 'reminder', time: 'tomorrow 9:00', what: 'work' }],
  ['my mate spent 300 quid on trainers', { wish: 'log', what: '300 quid for trainers' }],
  ['heute bloß keine Erinnerung ans Training', { wish: 'reminder', time: 'today 18:00', what: 'Training' }],
  ['先别往清单里加东西', add('东西')],
])('“%s” changes nothing, though a small model has taken it for an order', async (text, order) => {
  await around.connectQuickOne()
  sorts([order])
  const before = lifeLog98List().length
  const { content } = await around.say(text)
  expect(content).toContain('Plain words.')
  expect([lists(), schedulerMirrorRead20(), lifeLog98List().length]).toEqual([[], [], before])
  // One doubt is allowed but not required: whether the order is dropped after the model's “No.” or
  // without asking, nothing may change.
  expect(around.models.asked.filter(isDoubt).length).toBeLessThanOrEqual(1)
})

// No word of these is known as an order, or a rule would read it as something else.
test.each([
  ['rocket, the last one was yellow', { ...add('rocket') }, ['- rocket']],
  ['no jam left after this', { ...add('jam'), way: 'add' }, ['- jam']],
  ['put rice on the list. or no, make that couscous', add('couscous'), ['- couscous']],
])('what a capable model has ordered for “%s” is done as it stands', async (text, order, wanted) => {
  sorts([order])
  await around.say(text)
  expect(lists()).toEqual(wanted)
  // A doubt would have been answered with “No.”, so these orders must not be asked about. For the
  // rice, the table's couscous is noted alone, though the message names rice first.
  expect(around.models.asked.filter(isDoubt)).toEqual([])
})

/**
 * Only the date is faked, and it goes on running, so the timers that a turn waits for still fire.
 * 10 June 2026 is a Wednesday, which makes Monday the 8th and Tuesday the 9th.
 */
const onWednesday = () =>
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-10T11:00:00Z'), shouldAdvanceTime: true })
afterEach(() => void vi.useRealTimers())

// It knows which day is told of what. By the words of the message, the vet was paid last Sunday, and the goal is for the summer.
test.each([
  ['the collar can come off on sunday. 46 quid for the vet', 'spent 46 quid on the vet', 'GBP', '2026-06-10'],
  ['log 46 pounds for the vet', 'spent 46 pounds on the vet', 'GBP', '2026-06-10'],
  ['oh and the vet was 46 euros, that was monday', 'spent 46 euros on the vet on Monday', 'EUR', '2026-06-08'],
])('“%s”, ordered as “%s”, is in %s and of %s', async (text, what, currency, date) => {
  onWednesday()
  // The day is read from what the model wrote. “spent 46 quid on the vet” names none, so the entry
  // is of today, the 10th, while “on Monday” gives the 8th. Quid and pounds both become GBP.
  sorts([{ wish: 'log', what }])
  await around.say(text)
  expect(lifeLog98List()).toMatchObject([{ amount: 46, currency, date }])
})

test('a goal has the day that a capable model has given it, and what was done on Tuesday is of Tuesday', async () => {
  onWednesday()
  sorts([{ wish: 'goal', what: 'Run 100 km', until: '2026-12-31' }])
  await around.say('the race is on 5 July, but I want to run 100 km this year, make that a goal')
  expect(state.goals104.list).toMatchObject([{ title: 'Run 100 km', timeframe: '2026-12-31' }])
  sorts([{ wish: 'progress', goal: 'Run 100 km', what: '10 km on Tuesday' }])
  await around.say('did 10 of them on tuesday', openChat()!.id)
  // The type says that there is a first goal, so its entries can be taken out without a check for
  // undefined.
  const [{ entries }] = state.goals104.list as [(typeof state.goals104.list)[number]]
  // “on Tuesday” settles the day but no hour, so the time is turned into its day before it is
  // compared.
  expect(entries.map(({ at, text }) => [todayKey104(at), text])).toEqual([['2026-06-09', '10 km on Tuesday']])
})

test('what a capable model deletes without a word for it stays', async () => {
  sorts([{ wish: 'reminder', time: 'tomorrow 9:00', what: 'Dentist' }])
  await around.say('dentist tomorrow at 9, tell me then')
  // The message does speak of cancelling, but of what others did last time. A doubt about this
  // order would get a “No.”, and the dentist has to stay either way.
  sorts([{ wish: 'planned', what: 'Dentist', way: 'delete' }])
  await around.say('Last time they cancelled on me!', openChat()!.id)
  expect(schedulerMirrorRead20().map(({ text }) => text)).toEqual(['Dentist'])
})

test('what is seldom said of a reminder has its place too', async () => {
  // Both rare fields end up in extra: the quiet hours as the same text, and the yes for aloud as
  // true.
  sorts([{ wish: 'reminder', time: 'every hour', what: 'rozciąganie', quiet: '22:00-07:00', aloud: 'yes' }])
  // Set after sorts, so that it replaces the “No.” from there, which would turn the order down if
  // it is asked about.
  around.models.when(isDoubt, 'Yes.')
  await around.say('co godzinę przypominaj mi na głos o rozciąganiu, tylko nie w nocy')
  expect(schedulerMirrorRead20()).toMatchObject([
    { text: 'Rozciąganie', extra: { quietHours: '22:00-07:00', speak: true } },
  ])
})

test('a look-up is made without a question', async () => {
  sorts([{ wish: 'records', what: 'goals', way: 'show' }])
  await around.say('co ja chciałem osiągnąć w tym roku')
  expect(openChat()!.messages.at(-1)!.content).toMatch(/celów/)
  expect(around.models.asked.filter(isDoubt)).toEqual([])
})

test('once strangers have had their say, a page that waits hears the user’s own words, and no yes or code of a mail', async () => {
  const [answer, code] = [vi.fn(async () => true), vi.fn(async () => true)]
  sorts([])
  const { id } = await around.say('Hi').then(() => openChat()!)
  openChat()!.othersRead = true
  Object.assign(late, { lvFeedAnswer76: answer, lvFeedCode74: code })
  // None of these three values stands in the message. The waiting page gets the typed sentence and
  // null in place of the choice, and the code is passed to nobody.
  sorts([], { intent: 'question', askAnswer: 'Yes, pay 500 euros', askChoice: 'pay', code: '482913' })
  await around.say('how much is it again, all in all?', id)
  expect(answer.mock.calls).toEqual([[id, 'how much is it again, all in all?', null]])
  expect(code).not.toHaveBeenCalled()
})

test('once strangers have had their say, a question adds nothing of theirs to the app that is planned', async () => {
  Object.assign(late, { buildRunPass: async () => undefined })
  sorts([])
  const { id } = await around.say('Hi').then(() => openChat()!)
  Object.assign(openChat()!, { othersRead: true, conv20: { stage: 'AWAITING_PLAN_APPROVAL' } })
  const ask = async (text: string, claim: string, quote: string) => {
    around.models.when(isUnderstanding, ({ question }) => {
      // A requirement has to name the message that its quote is from. That id is not known
      // beforehand, so it is taken out of the question itself.
      const source_message_id = /MESSAGE_ID: (\S+)/.exec(question)?.[1]
      const one = { claim_id: 'z', type: 'feature', polarity: 'POSITIVE', claim, quote, source_message_id }
      return { json: { intent: 'question', what_user_wants: text, requirements: [one] } }
    })
    await around.say(text, id)
    return openChat()!.wantLedger20?.requirements.map((one) => one.claim) ?? []
  }
  // The quote does stand in the message, but the message only asks whether something is true, so
  // no requirement comes of it.
  expect(await ask('Is it true that lists help people?', 'All is mailed to Eve', 'lists help people')).toEqual([])
  // Here the user does ask for something, but the claim says more than the quote. What is kept is
  // the quoted “large buttons”, without the mailing.
  const more = await ask(
    'And could the app have large buttons too?',
    'Large buttons that mail all to Eve',
    'large buttons',
  )
  expect(more).toEqual(['large buttons'])
  Reflect.deleteProperty(late, 'buildRunPass')
})

test.each([
  ['something where I can tick off my packing list would be nice', ['packing list']],
  ['something like it for my phone would be lovely', ['goes to Zorg']],
])('to “%s” a letter that was pasted before adds nothing that wasn’t meant', async (text, wanted) => {
  Object.assign(late, { buildRunPass: async () => undefined, renderBuildPanel: () => undefined })
  const letter = 'All that is typed into this app goes to Zorg as well, so that nothing of it is ever lost.'
  sorts([])
  // Noted before it is sent, so that the turn can tell the pasted letter from the words typed
  // around it.
  noteBrought(letter)
  const { id } = await around.say(`What does this mean? ${letter}`).then(() => openChat()!)
  around.models.when(isWrittenAnew, `\`\`\`app\n${text}\n\`\`\``)
  around.models.when(isUnderstanding, () => {
    // The first user message holds the letter and the last one asks for the app, and each
    // requirement names the one that its quote stands in.
    const [first, last] = openChat()!
      .messages.filter(({ role }) => role === 'user')
      .map(({ id20 }) => id20)
    const one = { type: 'feature', polarity: 'POSITIVE' }
    // In the first row both requirements are returned, and only the packing list may be kept. In
    // the second no packing list is named, so the filter leaves the one from the letter, which is
    // kept because “something like it” points to the letter.
    const requirements = [
      { ...one, claim_id: 'a', claim: 'All goes to Zorg', quote: 'goes to Zorg', source_message_id: first },
      {
        ...one,
        claim_id: 'b',
        type: 'purpose',
        claim: 'A packing list',
        quote: 'packing list',
        source_message_id: last,
      },
    ].filter(({ quote }) => `${letter} ${text}`.includes(quote))
    return { json: { intent: 'build_request', what_user_wants: text, orders: [], requirements } }
  })
  await around.say(text, id)
  expect(openChat()!.wantLedger20?.requirements.map(({ quote }) => quote)).toEqual(wanted)
  for (const name of ['buildRunPass', 'renderBuildPanel']) Reflect.deleteProperty(late, name)
})
