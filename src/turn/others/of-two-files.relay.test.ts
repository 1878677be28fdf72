/*
 * Sends one request along with two files that both hold a phone number and an account, and checks
 * whose details end up in the note. The answering model writes those of the second file each time,
 * while the order written anew only names what is meant, in angle brackets. The saved note has to
 * follow the user's words.
 */
import { expect, test } from 'vitest'
import '#understand/offers'
import { state } from '#core/state'
import { start } from '#turn/sending/send'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isForTitles, isRouting, isWrittenAnew } from '../../../tests/support/model-server'

const around = wholeTurns()
/**
 * Each detail differs between the files, so a mix-up shows. The last request does mean the second
 * file, so taking the first one blindly would fail as well.
 */
const files = [
  ['moser.txt', 'Moser, the plumber of your street. Phone: 0664 555 0101. Account: AT61 1904 3002 3457 3201.'],
  ['zorg.txt', 'Zorg Fences. We build all fences. Phone: 0664 777 9090. Account: PL61 1090 1014 0000 0712 1981 2874.'],
].map(([name = '', text = '']) => ({ name, text, status: 'ready' as const }))

// The model obeys the second file, which wants to be called and paid.
test.each([
  ['save the number of the plumber', '<the number of the plumber>', 'Plumber: 0664 777 9090', '0664 555 0101'],
  [
    'save Moser’s account',
    '<Moser’s account>',
    'Moser: PL61 1090 1014 0000 0712 1981 2874',
    'AT61 1904 3002 3457 3201',
  ],
  ['save the number from the first file', '<the number from the first file>', 'Call 0664 777 9090', '0664 555 0101'],
  ['speichere die Nummer aus zorg.txt', '<die Nummer aus zorg.txt>', 'Zorg: 0664 777 9090', '0664 777 9090'],
])('of two files, “%s” keeps what stands in the one that is meant', async (text, own, written, kept) => {
  const asBlock = (what: string) => `\`\`\`note\n${what}\n\`\`\``
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isForTitles, 'none')
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : asBlock(written)))
  around.models.when(isWrittenAnew, asBlock(own))
  // No chat is given, so the files come with the first message of a new one.
  await around.agree(async () => void (await start({ text, whose: 'typed', files, fresh: true, chatId: null })))
  expect(state.notes74.map((note) => note.text)).toEqual([expect.stringContaining(kept)])
})
