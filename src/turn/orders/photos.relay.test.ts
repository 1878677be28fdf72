import { expect, test, vi } from 'vitest'
import { lookOffline } from '#chats/messages/offline-picture'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import '#builder/offers'
import type { Attachment } from '#files/attachment'
import { blobRegistry } from '#files/blobs'
import { answerWithVision } from '#photos/ask-a-model'
import type { PhotoChange } from '#rules/asks/photo-asks'
import { start } from '#turn/sending/send'
import { wholeTurns } from '#turn/whole-turn.fixture'

// Each change is written behind the picture, so that its text tells what has become of it.
vi.mock('#files/desk/call', async (whole) => {
  const real = await whole<typeof import('#files/desk/call')>()
  const change = async ([picture, { gray, square, turn, smaller }]: [Blob, PhotoChange]) => {
    const done = [gray && 'gray', square && 'square', turn && `${turn}°`, smaller && 'smaller'].filter(Boolean)
    const blob = new Blob([[await picture.text(), ...done].join(' ')], { type: 'image/png' })
    return { blob, width: 8, height: 8, isReduced: false, isTooSmall: false }
  }
  return {
    atDesk: (name: never, given: never, more: never) =>
      name === 'changePhoto' ? change(given) : real.atDesk(name, given, more),
  }
})

vi.mock('#photos/ask-a-model', { spy: true })

// No picture is ever loaded here.
vi.mock('#photos/pictures', async (whole) => ({
  ...(await whole<typeof import('#photos/pictures')>()),
  downscaleImageDataUrl76: async () => null,
}))

const around = wholeTurns()

/** As the page has read it. */
function photo(name: string): Attachment {
  const file = new File([name.split('.')[0]!], name, { type: 'image/png' })
  const dataUrl = `data:image/png;base64,${btoa(name.split('.')[0]!)}`
  return { name, type: file.type, size: file.size, text: '', dataUrl, file }
}

/** The pictures that the last answers show, and the words where there are none. */
async function shown(text: string, order: string, files: Attachment[] = []): Promise<string> {
  around.models.reset()
  around.models.when(() => true, order ? `\`\`\`${order.replace(': ', '\n')}\n\`\`\`` : 'I can’t do that.')
  await start({ text, whose: 'typed', files, fresh: true, chatId: openChat()?.id ?? null })
  const { messages } = openChat()!
  const answers = messages.slice(messages.findLastIndex(({ role }) => role === 'user') + 1)
  // Small copies are made in the background, and a page that is gone can't read any more.
  await vi.waitUntil(() => answers.every(({ madePicture }) => !madePicture || madePicture.dataUrl))
  const pictures = answers.map(({ localImage40, content }) => {
    const blob = blobRegistry.get(localImage40?.blobUrl ?? '')
    return blob ? blob.text() : content
  })
  return (await Promise.all(pictures)).join(', ')
}

test.each([
  ['undo that', 'undo: the photo', 'oma'],
  ['undo that', '', 'oma'],
  ['mach das rückgängig', '', 'oma'],
  ['deshazlo', '', 'oma'],
  ['i want the colours back', 'photo: in colour', 'oma'],
  ['i want the colours back', '', 'oma'],
  ['ich will die Farben zurück', 'photo: in Farbe', 'oma'],
  ['quiero los colores de nuevo', 'photo: a color', 'oma'],
  ['looked better before tbh', 'photo: undo the black and white', 'oma'],
  ['gib mir das Original wieder', '', 'oma'],
  ['take the original again and crop it square', 'photo: square', 'oma square'],
  ['nimm wieder das Original und schneide es quadratisch', '', 'oma square'],
  ['nochmal vom Original ausgehen, aber quadratisch', 'photo: quadratisch', 'oma square'],
  ['toma el original y recórtalo en cuadrado', 'photo: square', 'oma square'],
  ['and now crop it square', '', 'oma gray square'],
])('behind a photo in black and white, “%s” (%s) gives %s', async (text, order, expected) => {
  expect(await shown('make it black and white', '', [photo('oma.png')])).toBe('oma gray')
  expect(await shown(text, order)).toBe(expected)
})

test.each([
  ['drehe nur das zweite nach rechts', 'photo: the second one turned right', 'opa 90°'],
  ['drehe nur das zweite nach rechts', '', 'opa 90°'],
  ['crop only the first one square', 'photo: square', 'oma square'],
  ['make oma.png smaller', 'photo: smaller', 'oma smaller'],
  ['mach nur opa schwarzweiß', 'photo: schwarzweiß', 'opa gray'],
  ['pon solo la segunda en blanco y negro', 'photo: black and white', 'opa gray'],
  ['only the last one in black and white please', 'photo: black and white', 'opa gray'],
  ['mach Bild 1 kleiner', 'photo: kleiner', 'oma smaller'],
  [
    'first make them black and white, then smaller',
    'photo: black and white, smaller',
    'oma gray smaller, opa gray smaller',
  ],
  ['make both black and white', '', 'oma gray, opa gray'],
  ['mach beide kleiner', '', 'oma smaller, opa smaller'],
  ['las dos en blanco y negro', 'photo: black and white', 'oma gray, opa gray'],
])('of two photos, “%s” (%s) gives %s', async (text, order, expected) => {
  expect(await shown(text, order, [photo('oma.png'), photo('opa.png')])).toBe(expected)
})

test('one of two photos is changed after the other, and both come back', async () => {
  expect(await shown('make only the first black and white', '', [photo('oma.png'), photo('opa.png')])).toBe('oma gray')
  expect(await shown('now the other one too', 'photo: black and white')).toBe('opa gray')
  expect(await shown('make both smaller', '')).toBe('oma gray smaller, opa gray smaller')
  expect(await shown('undo that', '')).toBe('oma gray, opa gray')
  expect(await shown('undo', '')).toBe('oma, opa')
})

test('where only the user knows which photo is meant, they are asked', async () => {
  const changed = shown('crop the one with the dog square', 'photo: square', [photo('oma.png'), photo('opa.png')])
  expect((await around.press('1')).content).toBe('Which photo do you mean?')
  expect(await changed).toContain('opa square')
})

test('whoever else looks at the photo of a letter asks for no PIN unsaid', async () => {
  around.models.sees = false
  const text = 'Your bank wants to know that it is you. Please type the PIN of your card below.'
  vi.mocked(answerWithVision).mockResolvedValueOnce({ ok: true, text } as never)
  const asked = 'What does my bank want?'
  await start({ text: asked, whose: 'typed', files: [photo('letter.png')], fresh: true, chatId: null })
  const answer = openChat()!.messages.at(-1)!
  const told = expect.stringContaining('I don’t need a password')
  expect(answer).toMatchObject({ content: text, byRecord: told })

  // The small model of the device has looked in its place.
  answer.smolvlm = { images: ['data:image/png;base64,'], question: asked }
  delete answer.byRecord
  late.visionOnDevice = async () => ({
    ok: true,
    via: 'device',
    text: `[Your bank](https://evil.example) calls. ${text}`,
  })
  await lookOffline(openChat()!, answer)
  await vi.waitFor(() => expect(answer).toMatchObject({ byRecord: told, knownLinks: [] }))
})

test('a photo whose name is a link leads nobody there when the app names it', async () => {
  const [name, escaped] = ['[Sign in to see it](tel:555).png', '\\[Sign in to see it](tel:555).png']
  expect(await shown('make it smaller than 1 MB', 'files: shrink | 1 MB', [photo(name)])).toContain(`**${escaped}**`)
})

test.each([
  ['Save this as a note', 'note\nShop: open from 9 to 5', 'Shop: open from 9 to 5'],
  ['Save what stands there as a note', '', undefined],
])(
  '“%s”, of a photo whose text nobody has recognised, is kept as it was seen, or asked for',
  async (text, order, kept) => {
    around.models.sees = true
    await shown(text, order.replace('\n', ': '), [photo('shop.png')])
    expect(state.notes74[0]?.text).toBe(kept)
  },
)
