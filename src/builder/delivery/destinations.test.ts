import { expect, test, vi } from 'vitest'
import { buildDestinationCall116, preparedCall } from '#builder/delivery/destinations'
import { type BuildJob, emptyJob } from '#builder/job-record'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'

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
  const files = Object.entries(spec).map(([path, text]) => [path, JSON.stringify(text)])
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
  late.openConnDetail64 = vi.fn()
  return stored
}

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
  expect(preparedCall('github')).toBeNull()
  prepared.done()
  expect(preparedCall(service)).toBeNull()
})

test('a place without an interface gets a file and says how, and one that nobody knows is refused', () => {
  const chat = chatWithBuild()
  const job = chat.buildJob!
  expect(buildDestinationCall116(chat, job, 'gamma')).toMatchObject({ ok: true, file: { name: 'Tea.pptx' } })
  expect(buildDestinationCall116(chat, job, 'overleaf')).toMatchObject({ ok: false })
  expect(buildDestinationCall116(chat, job, 'moon')).toEqual({ ok: false, error: 'Unknown destination "moon".' })
  expect(job.pendingDestination116?.dest).toBe('gamma')
  expect(late.openConnDetail64).not.toHaveBeenCalled()
})
