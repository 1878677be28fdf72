/*
 * Follows a finished build on its way to a service: which words order it, what is prepared for the
 * service's screen, and what the chat is told. `chatWithBuild` gives each case its own state with
 * a document, a workbook and a deck, so one build serves for all the destinations. The opener of
 * the service's screen is a mock, and nothing here is sent.
 */
import { expect, test, vi } from 'vitest'
import { buildDestinationCall116, preparedCall } from '#builder/delivery/destinations'
import { jobCommand20 } from '#builder/job/job-orders'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { handleJobCommand20 } from '#builder/job/retry-and-stop'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'

/**
 * The specs are what the text, the cells and the slides for Google are read from. The formula
 * doubles `B1`, which holds 2, so the sheet is expected to get 4 and not the formula.
 */
const spec = {
  'offer.document.spec.json': {
    blocks: [
      { type: 'heading', text: 'Offer' },
      { type: 'list', items: ['Tea'] },
    ],
  },
  'costs.workbook.spec.json': {
    sheets: [
      {
        name: 'A',
        rows: [
          ['Tea', 2],
          ['Sum', { f: '=B1*2' }],
        ],
      },
    ],
  },
  'talk.deck.spec.json': { slides: [{ id: 'a', title: 'One', bullets: ['x'] }] },
}

function chatWithBuild(): Chat {
  freshState()
  const chat = { id: 'c', messages: [], buildJob: null as BuildJob | null }
  // Files hold text, so each spec is kept as JSON, as it is parsed again when its content is asked
  // for.
  const files = Object.entries(spec).map(([path, text]) => [path, JSON.stringify(text)])
  // `compiled116` links each spec to the file made from it. The deck's file stands among the files
  // too, as Canva and Gamma get that file and not the spec.
  chat.buildJob = {
    ...emptyJob(),
    projectName: 'Tea',
    files: { ...Object.fromEntries(files), 'talk.pptx': 'UEs=' },
    compiled116: [
      { kind: 'document', spec: 'offer.document.spec.json', out: 'offer.docx' },
      { kind: 'workbook', spec: 'costs.workbook.spec.json', out: 'costs.xlsx' },
      { kind: 'deck', spec: 'talk.deck.spec.json', out: 'talk.pptx', slides: 1 },
    ],
  }
  const stored = chat as unknown as Chat
  state.chats.c = stored
  state.currentChatId = 'c'
  // A new mock for each chat, so that a call in one case can't be counted in another.
  late.openConnDetail64 = vi.fn()
  return stored
}

// Each row gives the destination, the service whose screen opens, the operation without the name
// of its service, and the arguments. The heading and the list of the document are joined by an
// empty line, and the list gets bullets.
test.each([
  ['google-docs', 'gdocs', 'createDoc', { title: 'Tea', text: 'Offer\n\n• Tea' }],
  [
    'google-sheets',
    'gsheets',
    'createSheet',
    {
      title: 'Tea',
      values: [
        ['Tea', 2],
        ['Sum', 4],
      ],
    },
  ],
  ['google-slides', 'gslides', 'createDeck', { title: 'Tea', slides: [{ title: 'One', bullets: ['x'] }] }],
  ['canva', 'canva', 'importDesignFile', { title: 'Tea', base64: 'UEs=', format: 'pptx' }],
])('what is to go to %s waits there with its content', (destination, service, op, args) => {
  const chat = chatWithBuild()
  expect(buildDestinationCall116(chat, chat.buildJob!, destination).ok).toBe(true)
  expect(late.openConnDetail64).toHaveBeenCalledWith(service)
  const prepared = preparedCall(service)!
  expect(prepared).toMatchObject({ op, args })
  // What waits for one service is not offered on the screen of another.
  expect(preparedCall('github')).toBeNull()
  prepared.done()
  // `done` has taken the order away, so the same content can't be offered a second time.
  expect(preparedCall(service)).toBeNull()
})

test('a place without an interface gets a file and says how, and one that nobody knows is refused', () => {
  const chat = chatWithBuild()
  const job = chat.buildJob!
  expect(buildDestinationCall116(chat, job, 'gamma')).toMatchObject({ ok: true, file: { name: 'Tea.pptx' } })
  // The build has no `main.tex`, without which nothing can be prepared for Overleaf.
  expect(buildDestinationCall116(chat, job, 'overleaf')).toMatchObject({ ok: false })
  expect(buildDestinationCall116(chat, job, 'moon')).toEqual({ ok: false, error: 'Unknown destination "moon".' })
  // The two refusals after Gamma have left its pending entry as it was.
  expect(job.pendingDestination116?.dest).toBe('gamma')
  // Gamma has no service of its own here, so there is no screen to open.
  expect(late.openConnDetail64).not.toHaveBeenCalled()
})

test.each([
  ['publish it to google docs', 'google-docs'],
  ['Could you send this to Canva, please?', 'canva'],
  ['export the deck for gamma', 'gamma'],
  ['Schick es an Google Docs', 'google-docs'],
  ['Kannst du das an Google Slides schicken?', 'google-slides'],
  ['Envíalo a Google Sheets', 'google-sheets'],
  ['Envoie-le à Overleaf', 'overleaf'],
  ['Mandalo su Canva', 'canva'],
  ['Manda isso para o Canva', 'canva'],
  ['把它发送到Google Docs', 'google-docs'],
  ['Schick es nicht an Google Docs', undefined],
  ['Did you send it to Google Docs?', undefined],
  ['Can I send it to Google Docs?', undefined],
  ['Send my letter to Google Docs', undefined],
  ['Send it to Google Docs every Monday', undefined],
  ['Make Google Slides', undefined],
  ['Share Google Docs with Ann', undefined],
])('“%s” hands the build to %s', (text, dest) => {
  // The rows without a destination must not start anything: a negated order, questions, a letter
  // that the build didn't make, a repeated order, a wish to make slides, and sharing with a
  // person.
  expect(jobCommand20(text, chatWithBuild())).toEqual(dest ? { kind: 'destination', dest } : null)
})

test.each([
  ['Please build me an offer', 'google-docs', 'Opening Google Docs for approval'],
  ['Bau mir bitte ein Angebot', 'google-docs', 'Ich öffne Google Docs.'],
  ['Bau mir bitte ein Angebot', 'overleaf', 'Das ließ sich nicht vorbereiten: Für Overleaf braucht'],
])('after “%s”, what goes to %s is told in that language', async (asked, dest, told) => {
  const chat = chatWithBuild()
  // The language is taken from what the user has asked, so this message has to be there before the
  // chat is made ready to speak.
  chat.messages.push({ role: 'user', content: asked, ts: 1 })
  // Awaited first, so that the words of that language are at hand when the command answers.
  await readyToSay(chat)
  await handleJobCommand20({ kind: 'destination', dest }, chat)
  expect(chat.messages.at(-1)!.content).toContain(told)
})

test('“it” is the latest answer, which no build has given', async () => {
  const chat = chatWithBuild()
  // Undefined when the text isn't taken as an order for the build.
  const order = (text: string) => jobCommand20(text, chat)?.kind
  chat.messages.push({ role: 'assistant', content: 'Your offer is ready.', ts: 1, buildDone: true })
  // This adds an answer of the app's own to the chat, and the next line shows that “it” still
  // means the build after that.
  await handleJobCommand20({ kind: 'destination', dest: 'canva' }, chat)
  expect(order('Send it to Google Docs')).toBe('destination')
  chat.messages.push({ role: 'assistant', content: 'Dear Ann, …', ts: 2 })
  // After an answer that isn't from the build, “it” means that answer. “The deck” names a part of
  // the build and is still understood.
  expect([order('Send it to Google Docs'), order('Send the deck to Google Slides')]).toEqual([undefined, 'destination'])
})
