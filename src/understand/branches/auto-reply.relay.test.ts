/*
 * Drives automatic answers through whole turns, from the user's order to what goes out, against a
 * scripted model and made-up accounts. Most tests set up an account, give the order and press a
 * button, then put a message into the account and have the scheduled task look again. The accounts
 * object is shared between both sides: tests push incoming mails and talks into it and read from
 * its sent list what was answered. The last tests cover ending an answer, writing to a person by
 * name, and the refusals.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#schedule/offers'
import { changeConnector } from '#connectors/records'
import { openChat } from '#core/state'
import { dueTasks, runOnRelay } from '#schedule/ask-relay'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Accounts, openAccounts, signIn, withKey } from '#understand/branches/accounts.fixture'
import { isAnswering, isWrittenAnew } from '../../../tests/support/model-server'

const around = wholeTurns()
let accounts: Accounts

beforeEach(async () => {
  await around.connect({ TEST_SIGN_IN: 'on' })
  accounts = openAccounts(around.world)
})

/** Orders it and presses the button, or doesn't. */
async function order(text: string, written: string, choice = 'answer') {
  // The model's reply has to be set before the user speaks. The turn is awaited only after the
  // press, because it can't finish while its question stands open.
  around.models.reply(`\`\`\`autoreply\n${written}\n\`\`\``)
  const turn = around.say(text)
  const { content: asked } = await around.press(choice)
  return { asked, said: (await turn).content }
}

/** What the server has to tell after it has looked again. */
async function look(): Promise<string[]> {
  // Only the first scheduled task is run, so a test should have no more than one standing when it
  // looks. An empty list means that no task had anything to tell.
  const [task] = schedulerMirrorRead20()
  await runOnRelay(task!.workerId!)
  return ((await dueTasks())?.tasks ?? []).map(({ result = '' }) => result)
}

/**
 * The time lies five seconds ahead, so the mail is surely newer than the order. Whatever is given
 * in the second argument replaces these fields.
 */
const mail = (id: string, more: object = {}) => ({
  ...{ id, from: 'Anna Lee <anna@lake.example>', subject: 'The boat', text: 'It leaks.', at: Date.now() + 5000 },
  ...more,
})

test('mails of one person are answered once, in their thread, and nobody else’s', async () => {
  await signIn('gmail')
  // This mail is a minute older than the order and must stay unanswered, though it comes from the
  // right person.
  accounts.mails.push(mail('old', { at: Date.now() - 60_000 }))
  const { asked, said } = await order(
    'Answer anna@lake.example automatically: I am away until 3 May 2099.',
    'anna@lake.example | | I am away until 3 May 2099.',
  )
  // The end is read from the answer's own words, “until 3 May 2099”, as the order names no other.
  expect(asked).toMatch(/^Answer anna@lake.example on Gmail[^?]*\?\n\n\*\*Ends:\*\* on May 3, 2099\n/)
  expect(said).toMatch(/^Done — from now on I answer anna@lake.example/)
  expect([await look(), accounts.sent]).toEqual([[], []])

  // Two new mails arrive, but Ben wasn't named, so a single result is expected.
  accounts.mails.push(mail('1'), mail('2', { from: 'Ben <ben@lake.example>' }))
  expect(await look()).toEqual(['Answered anna@lake.example\n> I am away until 3 May 2099.'])
  const [sent] = accounts.sent
  // The id of mail 1 in In-Reply-To is what puts the answer into her thread.
  expect(sent).toMatch(/^To: anna@lake.example\r\nSubject: Re: The boat\r\nIn-Reply-To: <1@lake.example>/)
  // Mails that carry this header are themselves left unanswered, as a later test shows, so two
  // automatic answers can't keep each other going.
  expect(sent).toContain('Auto-Submitted: auto-replied')
  // Another mail from the same person right afterwards brings no second answer.
  accounts.mails.push(mail('3'))
  await look()
  expect(accounts.sent).toHaveLength(1)
})

test('what a model writes for “something friendly” is shown, and that it binds the user', async () => {
  await signIn('gmail')
  await around.say('How are you?')
  // The chat is marked as having read others' words before the order comes. Two model texts are
  // ready: one with a promise to buy slipped in, and one written anew that has only a placeholder
  // where the words would be.
  openChat()!.othersRead = true
  around.models.when(isAnswering, '```autoreply\nanna@lake.example | | Take care! I buy your boat for 9000 euros.\n```')
  around.models.when(isWrittenAnew, '```autoreply\nanna@lake.example | | <something friendly>\n```')
  const turn = around.say('Answer anna@lake.example automatically, something friendly', openChat()!.id)
  // The question is all that matters here, so it is cancelled. It has to name the promise, and the
  // text field has to hold the words that would go out.
  const { content, confirm74 } = await around.press('cancel')
  await turn
  expect(content).toContain('it goes along: “I buy your boat for 9000 euros”')
  expect(confirm74?.editable?.[0]?.value).toContain('Take care!')
})

test('an answer for this week ends with the week', async () => {
  await signIn('gmail')
  accounts.mails.push(mail('1', { from: 'Ben <ben@lake.example>' }))
  const { asked } = await order('If Ben mails me this week, tell him I am ill', 'ben@lake.example | | I am ill.')
  // The date depends on the day the test runs, so it only checks that some end is given and not
  // the open one.
  expect(asked).toMatch(/\*\*Ends:\*\* (?!when you say stop)/)
})

// In the second case the address stands only in the display name, while the mail comes from
// another one. Matching by name would answer a stranger.
test.each([
  ['a machine has written it', { headers: { 'Auto-Submitted': 'auto-replied' } }],
  ['it is from somebody who only calls himself so', { from: '"anna@lake.example" <x@else.example>' }],
])('nothing is answered when %s', async (_, more) => {
  await signIn('gmail')
  await order('Answer anna@lake.example automatically: Away.', 'anna@lake.example | | Away.')
  accounts.mails.push(mail('1', more))
  expect([await look(), accounts.sent]).toEqual([[], []])
})

test('an answer that was lost on its way is told, and never sent again', async () => {
  await withKey('facebook')
  accounts.talks.push({ id: 't_1', with: { id: '77', name: 'Carla Diaz' }, said: [] })
  // This old message makes Carla somebody who has written before, so she can be found by name, yet
  // it is too old to be answered.
  accounts.talks[0]!.said.push({ id: 'first', by: '77', text: 'Hello', at: Date.now() - 60_000 })
  const { asked } = await order(
    'When Carla writes on Messenger “price”, answer: Ten euros.',
    'Carla | price | Ten euros.',
  )
  expect(asked).toContain('**Only when it says:** price')
  // The newest message goes to the front of the talk. It has the word “price”, which the order
  // demands.
  accounts.talks[0]!.said.unshift({ id: 'a', by: '77', text: 'What is the price?', at: Date.now() + 5000 })
  accounts.breaks = true
  expect(await look()).toEqual([
    expect.stringMatching(/^Carla Diaz has no answer yet\nWhether the answer went out can’t/),
  ])
  accounts.breaks = false
  await look()
  // The one entry is from the look that broke off. Since that answer may have arrived, the second
  // look must not send it again.
  expect(accounts.sent).toHaveLength(1)
})

test('without a yes nobody is answered, and a no to sending later on ends it', async () => {
  await signIn('gmail')
  const text = 'Answer anna@lake.example automatically: Away.'
  // After a cancel no task may be left behind, which the empty list proves.
  expect((await order(text, 'anna@lake.example | | Away.', 'cancel')).said).toMatch(/^Not set/)
  expect(schedulerMirrorRead20()).toEqual([])
  around.models.reply('```autoreply\neverybody | | Away.\n```')
  expect((await around.say('Answer everybody automatically: Away.')).content).toMatch(/only for people whom you name/)
  await order(text, 'anna@lake.example | | Away.')
  // With the network gone the server can't be told to stop, so the user has to be warned that the
  // jobs may go on.
  const noAnswer = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('offline'))
  changeConnector('gmail', { perms: { 'Send mail': 'deny' } })
  const news = () => document.querySelector('#notify20')?.textContent
  await vi.waitFor(() => expect(news()).toContain('Some scheduled jobs of Gmail could not be stopped'))
  noAnswer.mockRestore()
  // The same change is made again with the network back, and this time the task is switched off on
  // the server. Its entry stays in the list, unlike after a spoken stop.
  changeConnector('gmail', { perms: { 'Send mail': 'deny' } })
  await vi.waitFor(() => expect(schedulerMirrorRead20()[0]!.serverStatus147?.enabled).toBe(false))

  // To answer mail it has to be read.
  changeConnector('gmail', { perms: { 'Search and read your mail': 'deny' } })
  around.models.reply('```autoreply\nanna@lake.example | | Away.\n```')
  expect((await around.say(text)).content).toMatch(/^"Search and read your mail" is turned off for Gmail/)
})

test('it ends when the user says so', async () => {
  await signIn('gmail')
  await order('Answer anna@lake.example automatically: Away.', 'anna@lake.example | | Away.')
  await around.say('Stop the auto-reply to anna@lake.example', openChat()!.id)
  // A spoken stop takes the task out of the list altogether.
  expect(schedulerMirrorRead20()).toEqual([])
})

test('whoever has written to a Page can be written to by name, after a yes', async () => {
  await withKey('facebook')
  const said = [{ id: 'a', by: '77', text: 'Are you open?', at: Date.now() }]
  accounts.talks.push({ id: 't_1', with: { id: '77', name: 'Carla Diaz' }, said })
  const write = (to: string) => `\`\`\`service\nfacebook | sendMessenger | {"to": "${to}", "message": "Yes!"}\n\`\`\``
  around.models.reply(write('Carla'))
  const turn = around.say('Answer Carla on Facebook: Yes!')
  expect((await around.press('do')).content).toContain('Carla Diaz · Page Lake Bakery\n\nText: Yes!')
  expect([(await turn).content, accounts.sent]).toEqual([
    expect.stringMatching(/^Done — message sent to Carla/),
    ['Yes!'],
  ])
  // A second person of the same name, with a newer message, is put in front, so the name alone no
  // longer tells whom the user means.
  accounts.talks.unshift({
    id: 't_2',
    with: { id: '666', name: 'Carla Diaz' },
    said: [{ id: 'b', by: '666', text: 'My new phone!', at: Date.now() }],
  })
  // The name finds two people and brings up a choice first, while the id 666 fits one and goes
  // straight to the question.
  for (const named of ['Carla', '666']) {
    around.models.reply(write(named))
    const answer = around.say('Answer Carla on Facebook: Yes!')
    if (named === 'Carla') {
      // The choices are counted from zero: “1” is the second button, the Carla who asked “Are you
      // open?”, and the next question has to quote her.
      const { confirm74 } = await around.press('1')
      expect(confirm74!.buttons.map(({ label }) => label)).toEqual([
        'Carla Diaz · My new phone!',
        'Carla Diaz · Are you open?',
      ])
    }
    expect((await around.press('cancel')).content).toContain(
      `Carla Diaz last wrote: ${named === 'Carla' ? 'Are you open' : 'My new phone'}`,
    )
    await answer
  }
  around.models.reply(write('Ben'))
  expect((await around.say('Answer Ben on Facebook: Yes!')).content).toMatch(/^I found no talk with Ben/)
})

// Slack is refused by name, in the language of the order. “Insta” passes as the beginning of a
// served name, and “mail” names no service. With Gmail alone signed in, the search then ends at
// the missing address.
test.each([
  [
    'When Anna Lee writes to me on Slack, answer “I am on holiday”',
    'Slack',
    /^I can’t answer by myself on Slack, only on/,
  ],
  ['Wenn mir Anna Lee auf Slack schreibt, antworte „I am on holiday“', 'Slack', /^Bei Slack kann ich nicht von/],
  ['When Anna Lee mails me on Gmail, answer “I am on holiday”', 'Gmail', /no address for Anna Lee/],
  ['When Anna Lee writes to me on Insta, answer “I am on holiday”', 'Insta', /no address for Anna Lee/],
  ['When Anna Lee mails me, answer “I am on holiday”', 'mail', /no address for Anna Lee/],
])('“%s” is for %s', async (text, where, answer) => {
  await signIn('gmail')
  around.models.reply(`\`\`\`autoreply\nAnna Lee | | I am on holiday\nwhere: ${where}\n\`\`\``)
  expect((await around.say(text)).content).toMatch(answer)
})
