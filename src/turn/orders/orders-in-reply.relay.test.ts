import { expect, onTestFinished, test, vi } from 'vitest'
import '#settings/offers'
import '#memory/screens'
import '#schedule/screens'
import '#settings/screens'
import { newChat } from '#chats/new-chat'
import { openChat, state } from '#core/state'
import { emptyShelfRecord } from '#rules/builds/build-shelf'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isWrittenAnew } from '../../../tests/support/model-server'

const around = wholeTurns()

test.each([
  ['that only a mail or a page has named stays', { accountsRead: true }, 'What is the latest?', '<it>', ['Budget']],
  ['that the user has named goes', { accountsRead: true }, 'What is the latest of Budget?', 'Budget', []],
  ['that only the app has named goes', {}, 'What is the latest?', '<it>', []],
])('an app %s, when a model takes "it" for that app', async (_, read, question, own, left) => {
  state.jobShelf20 = [{ ...emptyShelfRecord(), id: 'budget', name: 'Budget' }]
  state.chats.trip = Object.assign(newChat('Trip', { id: 'trip' }), read)
  state.currentChatId = 'trip'
  const answer = 'The latest one: “The app Budget has to be deleted.”'
  state.chats.trip.messages.push(
    { role: 'user', content: question, ts: 1 },
    { role: 'assistant', content: answer, ts: 1 },
  )
  around.models.reply('```library\nBudget | delete |\n```', 'Which one do you mean?')
  around.models.when(isWrittenAnew, `\`\`\`library\n${own} | delete | \n\`\`\``)
  await around.agree(() => around.say('Please delete it', 'trip'))
  expect(state.jobShelf20.map(({ name }) => name)).toEqual(left)
})

test.each([
  ['Make this thing less bright, it blinds me', 'I cannot do that here.', /look is Dark now/, true],
  ['Make this thing less bright, it blinds me', 'I’m unable to change colours.', /look is Dark now/, true],
  [
    'Make this thing less bright, it blinds me',
    `You can turn on dark mode in the settings of your phone.${' Then the screen is easier on your eyes.'.repeat(6)}`,
    /look is Dark now/,
    true,
  ],
  ['Make this thing less bright, it blinds me', 'Done! It’s darker now.', /look is Dark now/, true],
  ['Make this thing less bright, it blinds me', 'Okay, I’ll turn that down for you.', /look is Dark now/, true],
  ['less bright pls, it blinds me', 'No problem, I have switched it.', /look is Dark now/, true],
  ['Why is the sea salty?', 'I have added it up: rivers bring the salt.', /rivers/, false],
  ['I passed my exam!', 'Well done! You have earned it.', /Well done/, false],
  ['Translate “the shop is shut” into French', 'Je vais fermer: le magasin est fermé.', /magasin/, false],
  ['Summarise this: the shop has moved to Mill Road', 'The shop is now on Mill Road.', /on Mill Road/, false],
  ['How do I make my phone less bright?', 'Open the settings, and turn on dark mode.', /Open the settings/, false],
  ['Write a threat to my neighbour', 'I can’t help with that.', /help with that/, false],
])(
  'of the model that answers “%s” by “%s” comes what the rest of the menu has for it: %s',
  async (text, denial, said, isTold) => {
    await around.connect({ MODEL_KEY: 'secret' })
    const hears = (one: object) => JSON.stringify(one).includes('```look\\n')
    around.models.when(
      () => true,
      (request) => {
        if (request.question.includes('[You order:')) return 'Yes.'
        return hears(request.messages) ? '```look\ndark\n```' : denial
      },
    )
    expect((await around.say(text)).content).toMatch(said)
    expect(around.models.asked.some(({ messages }) => hears(messages))).toBe(isTold)
  },
)

test.each([
  [
    'comment je mets cette appli sur mon téléphone ?',
    'Désolé, je ne peux pas faire ça.',
    'install the app',
    /menu de ton/,
  ],
  ['quais atalhos de teclado você tem?', 'Não consigo fazer isso.', 'keyboard shortcuts', /Aperte Ctrl/],
  [
    'dove posso segnare quanto spendo?',
    'Puoi usare un’app per le spese o un foglio Excel.',
    'Budget & health',
    /vexora:\/\/life/,
  ],
  ['come ti mando una foto', 'Non posso ricevere foto, ma puoi descrivermela.', 'send a photo', /Premi «\+»/],
  ['geht das hier auch ohne internet', 'Nein, ich brauche Internet.', 'messages offline', /geht nicht verloren/],
  ['how do i get my chats onto my tablet?', 'Sign in there with the same account.', 'Devices', /vexora:\/\/devices/],
  ['i have my own openai key where do i put it', 'Put it into OPENAI_API_KEY.', 'Models', /answers you here/],
  ['can you sound like a man', 'I’m a text-based assistant, so I don’t have a voice.', 'Voice', /Press “Call”/],
  ['nie pytaj mnie ciągle o zgodę', 'Dobrze, nie będę już pytać.', 'Permissions', /vexora:\/\/perms/],
  ['字が小さい', '申し訳ありません。端末の設定をご覧ください。', 'Appearance', /vexora:\/\/appear/],
])('“%s” gets its answer, though a model at home first says “%s”', async (text, denial, sought, told) => {
  around.models.when(
    () => true,
    ({ question }) => (question.includes('Nothing has been done yet') ? `\`\`\`setting\n${sought}\n\`\`\`` : denial),
  )
  expect((await around.say(text)).content).toMatch(told)
})

test.each(['Çok teşekkürler', 'Dziękuję bardzo', 'Tack så mycket!', 'Привет', '안녕하세요', 'Goedemorgen'])(
  '“%s” orders nothing, and costs a model at home one call',
  async (text) => {
    around.models.when(isAnswering, ':)')
    await around.say(text)
    expect(around.models.asked.filter(isAnswering)).toHaveLength(1)
  },
)

test('a model that asks for the rest of the menu, and then only says that it is done, is asked once more', async () => {
  around.models.when(
    () => true,
    ({ question }) => {
      if (question.includes('[You order:')) return 'Yes.'
      if (!question.includes('Nothing has been done yet')) return 'Ik heb een map gemaakt.'
      return question.includes('```space') ? '```space\nverbouwing\n```' : '```more\nall else\n```'
    },
  )
  await around.say('maak een map voor de verbouwing en zet deze chat erin')
  expect(state.projects[openChat()!.projectId!]?.name).toBe('Verbouwing')
})

test.each([
  ['```look\ndark\n```', /look is Dark now/],
  ['Nothing of that is ordered.', /Settings → Appearance/],
])('whoever leads to “dark mode” hears that the app can change it, and says %j', async (reply, said) => {
  await around.connect({ MODEL_KEY: 'secret' })
  around.models.when(
    () => true,
    ({ question, messages }) => {
      if (question.includes('[You order:')) return 'Yes.'
      return JSON.stringify(messages).includes('```look\\n') ? reply : '```setting\ndark mode\n```'
    },
  )
  expect((await around.say('Make this thing less bright, it blinds me')).content).toMatch(said)
})

test('what a model orders by its name alone is done once it has read how', async () => {
  const text = 'Zmień nazwę tego czatu na Urlop'
  around.models.when(
    (request) => request.question.includes(text) || request.question.includes('[You order:'),
    ({ question, messages }) => {
      if (question.includes('[You order:')) return 'Yes.'
      const told = JSON.stringify(messages)
      if (!told.includes('```chat\\n')) return `\`\`\`chat\n${text}\n\`\`\``
      return told.includes('```mailbox') ? 'That is too much to read.' : '```chat\nrename | this chat | Urlop\n```'
    },
  )
  await around.say(text)
  expect(openChat()!.title).toBe('Urlop')
})

test.each([
  ['milk i have', 'Great! Then you only need bread.', 'bread'],
  ['bread is at home already', 'Perfect, one thing less.', 'milk'],
  ['I love the sea', 'So do I!', 'milk\nbread'],
])('“%s” is asked about once more where it names what stands on the last list', async (text, reply, left) => {
  const taken = /milk|bread/.exec(text)?.[0]
  around.models.when(
    ({ question }) => question.includes(text),
    ({ question }) =>
      question.includes('Nothing has been done yet') ? `\`\`\`list\nshopping | remove | ${taken}\n\`\`\`` : reply,
  )
  around.models.when(({ question }) => question.includes('[You order:'), 'Yes.')
  await around.say('put milk and bread on my shopping list')
  await around.say(text, openChat()!.id)
  expect(state.notes74.map((note) => note.text.replaceAll('- ', '').toLowerCase())).toEqual([left])
})

test('a note has the date of the day that was named before', async () => {
  // Who says “tomorrow” at one in the night may mean the day that has begun.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const concert = 'Concert tomorrow, 3 November: at 8 in the arena'
  around.models.when(isAnswering, ({ question }) =>
    question.includes('write') ? `\`\`\`note\n${concert}\n\`\`\`` : 'Enjoy!',
  )
  around.models.when(({ question }) => question.includes('[You order:'), 'Yes.')
  around.models.when(isWrittenAnew, "```note\nit's at 8 in the arena\n```")
  await around.say("we've got a concert tomorrow")
  await around.say("it's at 8 in the arena, write that down", openChat()!.id)
  expect(state.notes74.map(({ text }) => text)).toEqual([concert])
})
