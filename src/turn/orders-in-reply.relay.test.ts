import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { emptyShelfRecord } from '#rules/builds/build-shelf'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isWrittenAnew } from '../../tests/support/model-server'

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
