/*
 * Runs whole turns against scripted model replies and looks at what happens beside the answer:
 * whether a model is asked what the message tells of the user, whether known facts are looked at
 * again or replaced, and whether the hooks on late are called. Further turns check a tracked item
 * and the remark below a letter that is too long. Some of this work may end later than the call of
 * say, so those checks wait for it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#schedule/offers'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { putReminder } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isLearning } from '../../../tests/support/model-server'

// What follows every turn, also one that an order has ended.

const around = wholeTurns()
const copied = vi.fn(async () => undefined)
const letIn = vi.fn(async () => undefined)
beforeEach(() => {
  Object.assign(late, { writeSelfChat160: copied, r6DrainInbox20: letIn })
  copied.mockClear()
  letIn.mockClear()
})

const milk = '```list\ngroceries | add | oat milk\n```'
const told = [{ fact: 'The user can’t have dairy any more', quote: "i can't have dairy anymore", replaces: [] }]

test.each([
  ["put oat milk on the list, i can't have dairy anymore, doctor says", 1],
  ["oat milk on my list pls because i can't have dairy anymore", 1],
  ['put oat milk on my list, please', 0],
  ['remind me tomorrow at 8 to call my mum', 0],
])('after “%s” a model is asked %i times what it tells of the user', async (message, calls) => {
  for (const key of ['', 'key']) {
    around.startAnew()
    Object.assign(late, { writeSelfChat160: copied, r6DrainInbox20: letIn })
    await around.connect({ MODEL_KEY: key })
    around.models.reset()
    around.models.when(isLearning, () => ({ json: told }))
    // The milk is ordered at the first question, and once the question holds “Done:” the model
    // says no, so it doesn't order the same thing again.
    around.models.when(isAnswering, ({ question }) => (question.includes('Done:') ? 'No.' : milk))
    await around.say(message)
    // Where a call is expected, the wait ends as soon as the dairy fact is kept. Where none is,
    // 200 ms pass first, since a count taken at once would be zero even if a call were still to
    // come.
    const isKept = () => state.facts.some((fact) => fact.includes('dairy'))
    // It begins right after the turn, or not at all.
    await (calls > 0 ? vi.waitUntil(isKept) : new Promise((next) => setTimeout(next, 200)))
    expect(around.models.asked.filter(isLearning)).toHaveLength(calls)
  }
})

test.each([
  ['Lunch with Tomasz on Monday 7 December at 13:30', 'lunch with Tomasz is on Tuesday now', 'move | Tuesday 12:30'],
  ['Klaus owes the user 40 euros', 'Klaus has paid!', 'done | '],
  ['La reunión del cole es el martes a las 17:30', 'han cambiado la reunión al jueves', 'move | Thursday 17:00'],
])('“%s” is looked at again after “%s”', async (fact, message, change) => {
  state.facts = [fact]
  around.models.when(isLearning, { json: [] })
  await around.say('Remind me tomorrow at 9 to see Tomasz and Klaus')
  around.models.when(isAnswering, `\`\`\`planned\nsee Tomasz and Klaus | ${change}\n\`\`\``)
  await around.say(message)
  await vi.waitUntil(() => around.models.asked.filter(isLearning).length > 0)
})

test('what is moved to another day of the week is no longer known as it was', async () => {
  state.facts = ['La usuaria tiene cerámica los jueves']
  const now = 'La usuaria tiene cerámica los miércoles'
  // The 1 in replaces stands for the single fact known so far, the pottery on Thursdays. The
  // Wednesday sentence takes its place, so just one fact about cerámica is left.
  around.models.when(isLearning, { json: [{ fact: now, quote: 'ceramica pasa a los miércoles', replaces: [1] }] })
  around.models.when(isAnswering, '```reminder\nThursday 17:00 | cerámica\n```')
  await around.say('recuérdame el jueves a las 5 llevar el delantal a cerámica')
  around.models.when(isAnswering, '```planned\ncerámica | move | Wednesday 17:00\n```')
  await around.say('ceramica pasa a los miércoles desde esta semana, cámbialo')
  await vi.waitFor(() => expect(state.facts.filter((fact) => fact.includes('cerámica'))).toEqual([now]))
})

test('what an order leaves out may stand in a reminder above the chat', async () => {
  await around.say('Hello')
  // A minute ago, so the reminder is already due. The user's message never names the kit: its name
  // stands only in this reminder and in the model's block.
  const nextTs = Date.now() - 60_000
  putReminder({ localId: 'r', text: 'Order the fossil kit', kind: 'reminder', chatId: openChat()!.id, nextTs })
  state.currentChatId = null
  around.models.when(isAnswering, '```track\nfossil kit | 2099-11-12\n```')
  await around.say('ordered, comes on friday')
  expect(state.tracked104.list.map(({ title }) => title)).toEqual(['Fossil kit'])
})

test('a turn that an order has ended is copied, and lets in what waited for a build', async () => {
  await around.say('Add milk to my shopping list')
  await vi.waitUntil(() => letIn.mock.calls.length > 0)
  expect(copied).toHaveBeenCalled()
})

test('whoever writes more than a model can read is told so, and of an ordinary letter nothing is said', async () => {
  around.models.when(isAnswering, 'The lake is deep.')
  const below = () => openChat()!.messages.at(-1)!.byRecord ?? ''
  // About 4,900 characters bring no remark, while the 53,000 or so of the German letter do, and
  // the remark is in German too.
  await around.say(`How deep is the lake? ${'It lies in the hills, and many boats sail there. '.repeat(100)}`)
  expect(below()).toBe('')
  await around.say(`Wie tief ist der See? ${'Er liegt in den Bergen, und viele Boote fahren dort. '.repeat(1000)}`)
  expect(below()).toContain('zu lang, um sie ganz zu lesen')
})
