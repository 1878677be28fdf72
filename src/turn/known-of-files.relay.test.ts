/*
 * Runs whole turns in which files go along with a question and the model's reply is fixed
 * beforehand, then reads byRecord of the last message. In the table the replies miss or deny what
 * the app can work out from the files, so the expected line can't come from the model. The last
 * test turns this round: its reply names the changes, and no line may follow.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { openChat } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering } from '../../tests/support/model-server'

const around = wholeTurns()

const plain = (name: string, ...lines: string[]) => new File([lines.join('\n')], name)
const zip = (name: string, parts: Record<string, Uint8Array>) => new File([zipSync(parts) as BlobPart], name)
/**
 * One part is readable text, the other a single letter under the name of a Word file, so the table
 * expects a line about terms.doc and none about contract.txt.
 */
const inner = zipSync({ 'contract.txt': strToU8('The deposit is lost.'), 'terms.doc': strToU8('x') })

// The expected lines follow from the files: 100.00 and 50.00 make 150.00 against a stated 240.00.
// In hire.csv the model's 340.85 is right for A to D, and what has to be told is that E was left
// out.
test.each<[string, File[], string, string, RegExp]>([
  [
    'a bill asks for more than its lines',
    [plain('bill.txt', 'Paint  100.00', 'Paper  50.00', 'Total  240.00')],
    'Is this bill right?',
    'Yes, all is right.',
    /^In bill\.txt, the lines add up to 150\.00, but the total says 240\.00\.$/,
  ],
  [
    'a short contract has another notice period',
    [
      plain('alt.txt', 'Die Miete ist 900 Euro.', 'Die Frist beträgt drei Monate.', 'Hunde sind erlaubt.'),
      plain('neu.txt', 'Die Miete ist 900 Euro.', 'Die Frist beträgt einen Monat.', 'Hunde sind erlaubt.'),
    ],
    'Was ist im neuen Vertrag anders?',
    'Nichts, beide sind gleich.',
    /^Zeile für Zeile verglichen, .*alt\.txt und neu\.txt.*:\n- “Die Frist beträgt drei Monate\.” → “Die Frist beträgt einen Monat\.”$/,
  ],
  [
    'something in an archive of an archive can’t be read',
    [zip('post.zip', { 'letter.txt': strToU8('See below'), 'more.zip': inner })],
    'Who gets the deposit?',
    'Nobody says so.',
    /^I haven’t read this in post\.zip: more\.zip\/terms\.doc\.$/,
  ],
  [
    'an amount can’t be added up',
    [plain('hire.csv', 'Boat,Price', 'A,100.50', 'B,80.25', 'C,90.10', 'D,70.00', 'E,"9,000 per week"')],
    'What do they cost together?',
    'They cost 340.85.',
    /^In hire\.csv, the sum is without “9,000 per week”/,
  ],
])('whoever asks is told by the app that %s, whatever a model says', async (_, files, question, reply, line) => {
  around.models.when(isAnswering, reply)
  await around.say(question, undefined, files)
  expect(openChat()!.messages.at(-1)!.byRecord).toMatch(line)
  // The second message brings no files, and the line already stands in the chat, so it must not be
  // told again.
  await around.say('Thank you', openChat()!.id)
  expect(openChat()!.messages.at(-1)!.byRecord ?? '').toBe('')
})

test('an archive in an archive is read, and what an answer has named already stands there once', async () => {
  const lease = (rent: number, ...more: string[]) =>
    plain(`lease-${rent}.txt`, `1. The rent is ${rent} euros.`, '2. Pets are allowed.', '3. Pay on Monday.', ...more)
  // The reply gives the new rent and speaks of the plants in words of its own, which has to be
  // enough for both changes to count as named.
  around.models.when(isAnswering, 'The rent rises to 950 euros, you water the plants, and the deposit is lost.')
  await around.say('What is new?', undefined, [
    lease(900),
    lease(950, '4. The tenant waters all plants.'),
    zip('more.zip', { 'inner.zip': zipSync({ 'a.txt': strToU8('The deposit is lost.') }) }),
  ])
  // The path starts below the outermost archive, so more.zip is not part of it.
  expect(around.models.asked.filter(isAnswering).at(-1)!.question).toContain(
    '[Project File: inner.zip/a.txt]\nThe deposit is lost.',
  )
  expect(openChat()!.messages.at(-1)!.byRecord ?? '').toBe('')
})
