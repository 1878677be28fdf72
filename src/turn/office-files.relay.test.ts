/*
 * Sends a request through a whole turn with two scripted model replies: a document block that
 * names the kind and subject, then the manuscript itself. The answer must carry the file, its text
 * and the line that hands it over.
 */
import { expect, test } from 'vitest'
import { wholeTurns } from '#turn/whole-turn.fixture'
import type { Asked } from '../../tests/support/model-server'

const around = wholeTurns()

const slides =
  '# Monday\n\n## Sales\n\n- They **grow**\n\n> Speak slowly\n\n| Month | Tea |\n|---|---|\n| May | 3 |\n| June | 5 |'
const sheet = '# Budget\n\n| What | Euros |\n|---|---|\n| Rent | 900 |\n| Sum | =SUM(B2:B2) |'

test.each([
  ['Make a presentation about our sales for Monday', 'slides | sales', slides, 'Monday.pptx'],
  [
    'Kannst du mir ein Angebot für Frau Okafor als Word-Datei schreiben?',
    'word | Angebot',
    '# Angebot\n\nHallo',
    'Angebot.docx',
  ],
  ['an excel sheet that works out my budget please', 'sheet | budget', sheet, 'Budget.xlsx'],
])('“%s” ends with the file', async (text, block, written, name) => {
  // Matches the wording of paperNote. If that changes, the manuscript is never served.
  const isTold = ({ messages }: Asked) => String(messages.at(-1)?.content).includes('The app turns your reply into')
  around.models.when((request) => !isTold(request), `\`\`\`document\n${block}\n\`\`\``)
  around.models.when(isTold, written)
  const answer = await around.say(text)
  // The name comes from the heading: “# Budget” gives Budget.xlsx.
  expect(answer).toMatchObject({ fileName: name, changedFile: { name }, bareText: written })
  expect(answer.content).toMatch(`Here is **${name}**.`)
})
