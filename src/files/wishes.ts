import { lastSaid } from '#chats/messages/latest-answer'
import type { SentFile } from '#chats/messages/message-fields'
import { DEVICE_VISION } from '#core/config'
import type { Chat } from '#core/records'
import { madeIn, wasJustChanged } from '#files/changes/file-meant'
import { withoutSizeCap } from '#files/name-and-size-asked'
import { photosMeant } from '#photos/photos-meant'
import { earlierPhoto } from '#photos/versions'
import { photoAsk, wantsPhotoEditor } from '#rules/asks/photo-asks'
import { isQuestion } from '#wishes/answers'
import { fits } from '#wishes/forms'
import { saying } from '#wishes/patterns'
import { is, said, says } from '#wishes/said'
import { isNegated } from '#wishes/told'
import type { Found, Wish } from '#wishes/wish'

const waitsForEyes = ({ messages }: Chat) => messages.some(({ smolvlm }) => smolvlm)

/** "Use the offline model", "Nimm das Modell auf diesem Gerät" */
const ofThisDevice =
  /offline[ -]mod|mod[eè]l\p{L}* (?:offline|on (?:this|my) (?:device|phone|computer)|auf (?:diesem|meinem) (?:gerät|handy)|sin conexión|hors ligne|sem conexão|de este dispositivo)|离线模型/iu

/** In a chat that builds, "the picture" may stand in the app. */
function isOfPhoto(text: string, chat?: Chat): boolean {
  const { files = [] } = chat?.messages.findLast(({ role }) => role === 'user') ?? {}
  if (chat?.build && files.length === 0) return false
  const ask = photoAsk(text)
  if (!ask) return wantsPhotoEditor(text)
  // "It" is the picture that comes along, and no other file.
  const { photos, isAtHand } = chat ? photosMeant(chat, []) : { photos: [], isAtHand: false }
  const { from } = ask.change
  // "The original" of a photo that nobody has changed is something else, and colours may never have been there.
  if (from && !photos.some((photo) => earlierPhoto(chat!, photo, from))) return false
  const isOther = files.length > 0 && !files.some(({ dataUrl }) => /^data:image\//i.test(dataUrl ?? ''))
  return !isOther && (isAtHand || (ask.namesPicture && files.length === 0))
}

/** Those that have come since the last answer, also where that to the message before was stopped. */
function sentNow(chat: Chat): SentFile[] {
  const { messages } = chat
  return messages.slice(messages.indexOf(lastSaid(chat)!) + 1).flatMap(({ files = [] }) => files)
}
const isSeen = ({ dataUrl, videoFrames }: SentFile) => Boolean(dataUrl || videoFrames)

const holdsFiles = (chat?: Chat) =>
  chat?.messages.some((message) => (message.role === 'user' && message.files?.length) || madeIn(message)) === true

/** A photo has no lines to change: "Delete the picture of the kite", after one was sent, means the Library. */
const holdsTexts = ({ messages }: Chat) =>
  messages.some((message) => message.files?.some((file) => !isSeen(file)) || madeIn(message))

/** "Replace Bob with Alice" is said of the file at hand, and "Change the second column" of any that the chat holds. */
function isOfFile(
  { what = '', repair, complete, fill, take, rename, convert, make, move, put, sets }: Found,
  clause: string,
  chat: Chat,
) {
  const sent = sentNow(chat)
  if (chat.build || isQuestion(clause) || sent.some(isSeen)) return false
  const isAtHand = sent.length > 0 || wasJustChanged(chat)
  const { marks, pieces } = said(what)
  const isNamed = /\w\.[a-z]\w{1,4}(?!\w)/i.test(what) && marks.has('stored')
  // "Set the tax to 0.1", and neither an alarm nor the table.
  if (sets)
    return isAtHand && says(clause, 'becomes') && /\d/.test(what) && !says(clause, 'alarm', 'remind', 'look', 'ahead')
  if (complete) return isAtHand || isNamed
  if ((fill ?? put) && sent.length > 0 && isOwnField.test(clause) && said(what).marks.has('own')) return true
  if (fill) return false
  // "Take the second page out and give it to me" wants the page, or the rest: a model reads it.
  if (take && handsOver.test(clause)) return false
  if (repair ?? rename ?? take) {
    // "Delete the invoice" may be the whole of it.
    const isOther = take === undefined && (sent.length > 0 || marks.has('stored'))
    return isOther || marks.has('part') || (isAtHand && says(clause, 'becomes'))
  }
  const [first] = pieces
  // "Make one document of both files" wants a further one.
  const isNew = first?.marks.has('some') === true || /^(?:one|eine?n?|une?|uma?)(?!\p{L})/iu.test(what)
  // A translation of what comes along is mostly to be read in the chat, and "make a table" wants another one.
  if (convert ?? make) return !isNew && wasJustChanged(chat) && (marks.has('part') || marks.has('stored'))
  if (move) return !isNew && isAtHand && marks.has('part')
  // "Add the second column" wants its sum.
  const isAdded = isNew || (!first?.marks.has('little') && !first?.marks.has('part'))
  return isAdded && marks.has('part') && (isAtHand || isNamed)
}

/** “Trag meinen Namen ein: Ann Lee”. What has a number may be a run, an expense or an appointment. */
const isOwnField = /^[^\d:]{3,60}:\s*[^\d:]{2,60}$/u

const handsOver = saying('handsOver')

/** How many files came with this message and the one before it. */
const countFiles = (chat?: Chat): number =>
  (chat?.messages ?? [])
    .filter(({ role }) => role === 'user')
    .slice(-2)
    .flatMap(({ files = [] }) => files).length

const namesOther = (clause: string) =>
  said(clause).pieces.some((piece) => is(piece, 'office') && !/pdf/i.test(piece.text))

const workWish = (
  way: 'join' | 'shrink' | 'bundle',
  more: Pick<Wish, 'told' | 'signs' | 'sure' | 'isSure' | 'isNear' | 'offer'>,
): Wish => ({
  name: way,
  takesFiles: true,
  isPossible: (_, __, chat) => holdsFiles(chat),
  // Each of its words is known by then.
  needsNoOrder: (_, clause) => !isQuestion(clause),
  makes: () => true,
  isHarmless: () => true,
  order: ({ size = '', what: files = '' }) => ({ intent: 'file_work', fileWork: { way, size, files } }),
  ...more,
})

const smaller = '= shrink it all stored office mail onto becomes make turn'

const verbs = ['repair', 'complete', 'take', 'rename', 'convert', 'make', 'move', 'put'] as const

export const wishes: Wish[] = [
  workWish('join', {
    told: { what: 'the files or photos that become one PDF, by their names and in their order' },
    signs: ['join', 'several office', 'several stored'],
    sure: [
      '= join several it all stored office within onto becomes more some turn make put',
      'make/turn/convert some/more stored off? several?',
    ],
    // "Make a picture" wants another one, and "Put them into one Excel file" is no PDF.
    isSure: (_, clause, chat) => countFiles(chat) > 1 && says(clause, 'join', 'turn', 'several') && !namesOther(clause),
    offer: 'Join the files',
  }),
  workWish('shrink', {
    told: { size: 'how large the file may be, such as 1 MB, or nothing', what: 'the name of the file' },
    signs: ['shrink'],
    sure: ['*'],
    isSure: (_, clause, chat) => {
      const bare = withoutSizeCap(clause)
      const { pieces, text } = said(bare ?? clause)
      // "Make the photo smaller" is about its width.
      return countFiles(chat) > 0 && fits(smaller, pieces, text) !== null && (bare !== null || !isOfPhoto(clause, chat))
    },
    offer: 'Make the file smaller',
  }),
  workWish('bundle', {
    told: { what: 'the files that go into one ZIP archive' },
    signs: ['zip'],
    // "Pack these into trip.zip"
    isNear: (_, message) => /\.zip(?!\w)/i.test(message),
    sure: ['= zip it several all stored make turn put pass convert'],
    isSure: (_, __, chat) => chat !== undefined && sentNow(chat).some(({ zipKey }) => !zipKey),
    offer: 'Pack the files',
  }),
  {
    name: 'photo',
    told: {
      change:
        'how a photo that is there is to change: black and white, square, smaller, turned, without its location data, by hand, the original, or anything else, and which one',
    },
    takesFiles: true,
    // Where it isn't here, the user is asked for it, instead of getting one that is made up.
    isNear: (chat, message) => photosMeant(chat, []).isAtHand || /(?<!\p{L})(?:photo|foto|照片)/iu.test(message),
    sure: ['*'],
    isSure: (_, clause, chat) => isOfPhoto(clause, chat),
    // Each of its words is known by then.
    needsNoOrder: () => true,
    makes: () => true,
    isHarmless: () => true,
    offer: 'Change the photo',
    order: ({ change }, clause) => ({ intent: 'photo_edit', what_user_wants: change || clause }),
  },
  {
    name: 'offline',
    told: { way: 'look at the picture that could not be seen with the model on this device' },
    isThere: () => DEVICE_VISION !== '',
    isNear: waitsForEyes,
    // Where nothing else can look at it, no model may be there to read the order either.
    sure: ['*'],
    isSure: (_, clause, chat) =>
      chat !== undefined && waitsForEyes(chat) && ofThisDevice.test(clause) && !isNegated(clause),
    needsNoOrder: (_, clause) => !/^\W*(?:what|why|how|is|was|warum|wie|ist|qué|por qué)(?!\p{L})/iu.test(clause),
    makes: () => true,
    isHarmless: () => true,
    order: () => ({ intent: 'offline_vision' }),
  },
  {
    name: 'rework',
    told: { change: 'what to change in the file that was sent, made or changed last' },
    takesFiles: true,
    holds: ['rework'],
    isNear: (chat, message) =>
      wasJustChanged(chat) ||
      (holdsFiles(chat) && !sentNow(chat).some(isSeen) && says(message, ...verbs, 'draw') && !isQuestion(message)),
    sure: [`${verbs.join('/')}/fill what`, 'what repair/complete/take/put what?', 'sets what'],
    isSure: (found, clause, chat) => chat !== undefined && holdsTexts(chat) && isOfFile(found, clause, chat),
    isPossible: (_, __, chat) => holdsFiles(chat),
    makes: () => true,
    isHarmless: () => true,
    needsNoOrder: ({ fill }, clause) => fill !== undefined && isOwnField.test(clause),
    offer: 'Change the file',
    order: () => ({ intent: 'file_edit' }),
  },
]
