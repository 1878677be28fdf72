/*
 * Runs whole turns with files attached and a scripted model, then reads the resulting PDFs back to
 * see which files went into them, and in what order. Each attached file contains its own stem, so
 * the words found in a PDF name its sources. Where a turn makes no PDF, the answer's text is
 * compared instead.
 */
import { expect, test } from 'vitest'
import type { Message } from '#core/records'
import { openChat } from '#core/state'
import { blobRegistry } from '#files/blobs'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { pdfWith } from '../../../tests/support/pdf'
import '../../../tests/support/pdf-reader'
import { linesOfPdf, wordsOfPdf } from '../../../tests/support/read-pdf'

const around = wholeTurns()

const words = 'stands here, and nothing but that.'
/** Each says its own name. */
const file = (name: string) => {
  const [stem = ''] = name.split('.')
  return new File([name.endsWith('.pdf') ? pdfWith([stem]) : `${stem} ${words}`], name)
}

/** What came back: the name of each file, with what it says. */
async function made(order: string, text: string, names: string): Promise<string> {
  // Only the first ": " becomes a line break: "document: pdf | this" turns into a block named
  // document with "pdf | this" as its body, while a bare "join" stays a name without a body.
  around.models.when(() => true, order ? `\`\`\`${order.replace(': ', '\n')}\n\`\`\`` : 'yes')
  await around.say(text, undefined, names.split(', ').map(file))
  const answers = openChat()!.messages.filter(({ role }) => role === 'assistant')
  return (await Promise.all(answers.map(told))).join(', ')
}

async function told({ pdfBlobUrl, pdfName, content }: Message): Promise<string> {
  const blob = blobRegistry.get(pdfBlobUrl ?? '')
  if (!blob) return content
  // The set drops repeats but keeps the order of first appearance, so "essay form" also proves
  // that the essay's pages come before the form's.
  const said =
    wordsOfPdf(await linesOfPdf(blob))
      .join(' ')
      .match(/lease|bill|form|essay|scan/g) ?? []
  return `${pdfName}: ${[...new Set(said)].join(' ')}`
}

const letters = 'lease.txt, bill-krause.txt'
const papers = 'form.pdf, essay.pdf, scan.pdf'

// Most of these orders are too vague to pick a file, so the choice has to come from the user's
// words. A bare "join" with "scan first" gives scan, form, essay: the scan moves ahead and the
// other two keep the order in which they were attached.
test.each([
  [letters, 'Mach mir aus der Rechnung ein PDF', 'document: pdf | this', 'bill-krause.pdf: bill'],
  [letters, 'Ich brauche beide als PDF', 'document: pdf | this', 'lease.pdf: lease, bill-krause.pdf: bill'],
  [papers, 'Join essay.pdf and form.pdf, in that order', 'join: essay.pdf and form.pdf', 'Joined.pdf: essay form'],
  [papers, 'Häng das Formular hinten an den Scan dran', 'join: the files', 'Joined.pdf: scan form'],
  [papers, 'put these three together in one pdf, scan first', 'join', 'Joined.pdf: scan form essay'],
])('of %s, “%s” (%s) gives %s', async (names, text, order, expected) => {
  expect(await made(order, text, names)).toBe(expected)
})

test('of two that may be meant, the user says which', async () => {
  const question = await made('document: pdf | this', 'The bill as a PDF, please', 'bill-krause.txt, bill-meier.txt')
  expect(question).toBe('Which file do you mean: bill-krause.txt, bill-meier.txt?')
  const { label, text } = openChat()!.messages.at(-1)!.options104!.options[1]!
  expect(label).toBe('bill-meier.txt')
  expect(await told(await around.say(text!, openChat()!.id))).toBe('bill-meier.pdf: bill')
})
