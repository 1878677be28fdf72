import { holdsOthersWords } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { failureLog } from '#core/guard'
import type { Message } from '#core/records'
import { save } from '#core/storage'
import { chatWithFallbacksFor } from '#models/ask'
import { usableRecoveryAnswer724 } from '#models/retries'
import { earlierPhoto, photosAsked } from '#photos/versions'
import {
  isForEditor,
  type PhotoChange,
  type PhotoState,
  photoAsk,
  photoChangeTold,
  photoStart,
  wantsPhotoEditor,
} from '#rules/asks/photo-asks'
import { intentTextOf, withoutGreeting } from '#rules/asks/turn-text'
import { literalLines } from '#rules/language/literal'
import { asSeen, cut, messageOf } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { provenOutage114 } from '#talk/honest-failure'
import { postLocalImage724 } from '#talk/local-image'
import { say } from '#talk/say'
import { Password40 } from '#tools/made-here/shown-passwords'
import { askFor } from '#understand/lacks'
import { understandSays } from '#understand/says'
import type { Intent } from '#wishes/intents'

interface Feature {
  /** As the user reads of it. */
  label: string
  /** Makes it, or asks for what is missing. It fails when it can't be made. */
  make(asked: Asked): Promise<unknown>
}

/** What is made on this device when a message asks for it. */
const features: Partial<Record<Intent, Feature>> = {
  carbon_image: { label: 'carbon image', make: drawCode },
  qr_code: { label: 'QR code', make: makeCode },
  password_gen: { label: 'password', make: makePassword },
  photo_edit: { label: 'photo editor', make: editPhoto },
}

/** False for what can't be made here: then the answer says so. */
export async function runToolFeature724(asked: Asked): Promise<boolean> {
  const feature = features[asked.understanding.intent]
  if (!feature) return false
  // An editor that nobody sees changes nothing.
  if (feature.make === editPhoto && (asked.background || !asked.fromUser) && wayOf(asked) === 'editor') return false
  try {
    await feature.make(asked)
  } catch (error) {
    failureLog.report(`Making a ${feature.label}`, error)
    await toolFeatureFallback724(asked, feature.label, error)
  }
  return true
}

async function editPhoto(asked: Asked): Promise<unknown> {
  const { changePhotos, drawAnew, openEditor } = await import('#understand/branches/photos')
  const way = wayOf(asked)
  return way === 'editor' ? openEditor(asked) : way === 'anew' ? drawAnew(asked) : changePhotos(asked, way)
}

/**
 * What is said plainly is done at once. What is a matter of taste gets the photo into the user's own hands, and nobody
 * could take a man out of it there: whoever makes pictures draws that anew.
 */
function wayOf(asked: Asked): PhotoChange | 'editor' | 'anew' {
  const { text, understanding } = asked
  const isByHand = wantsPhotoEditor(withoutGreeting(intentTextOf(text))) || isForEditor(understanding.what_user_wants)
  const change = plainChange(asked)
  // Colours that were never there only a painter can give it.
  if (change?.from === 'colour' && !canGoBack(asked, change.from)) return 'anew'
  return change ?? (isByHand ? 'editor' : 'anew')
}

/** In the user's words, or in those of the model that has understood them. */
function plainChange({ text, understanding }: Asked): PhotoChange | null {
  const { what_user_wants: told } = understanding
  const plain = photoAsk(withoutGreeting(intentTextOf(text))) ?? photoAsk(told)
  const change = plain?.change ?? (told === text ? null : photoChangeTold(told))
  const from = change?.from ?? photoStart(text)
  return change && { ...change, ...(from && { from }) }
}

const canGoBack = ({ chat, files, text, understanding }: Asked, from: PhotoState) =>
  photosAsked(chat, files, [text, understanding.what_user_wants]).photos.some((photo) =>
    earlierPhoto(chat, photo, from),
  )

const codeFile = /\.(js|ts|py|java|c|cpp|h|html|css|json|md|txt|sh|go|rs|rb|php|kt|swift)$/i

async function drawCode({ text, said, chat, understanding, files }: Asked): Promise<unknown> {
  const [, tag = '', inFence = ''] = /```([\w+#-]*)[^\n`]*\n([\s\S]*?)```/.exec(text) ?? []
  const attached = files.filter(({ name, text: code }) => codeFile.test(name) && code?.trim())
  const named = attached.filter(({ name }) => text.toLowerCase().includes(name.toLowerCase()))
  const [file] = attached.length > 1 ? named : attached
  const told = understanding.tool?.code?.trim()
  const code = told || inFence.trim() || (named.length > 1 ? '' : file?.text)
  const says = understandSays(said)
  if (!code) return say(chat, says(attached.length > 1 ? 'code.which' : 'code.missing'))
  const { render } = await import('#tools/made-here/picture-of-code')
  const language = inFence ? tag : (codeFile.exec(file?.name ?? '')?.[1] ?? '')
  const { blob, filename } = await render({ code, language })
  return postLocalImage724(chat, { blob, name: filename }, says('code.drawn'))
}

async function makeCode(asked: Asked): Promise<unknown> {
  const { chat, said, understanding } = asked
  const content = asSeen(understanding.tool?.content ?? '').trim()
  const says = understandSays(said)
  if (!content) return askFor(asked, says('qr.what'), 'tool.content')
  const { calledByPeople, generate } = await import('#tools/made-here/qr-code')
  const { blob, filename } = await generate({ content })
  const name = calledByPeople(content)
  return postLocalImage724(
    chat,
    { blob, name: filename },
    says('qr.here', { content: URL.canParse(name) && !/\s/.test(name) ? name : literalLines(name) }),
  )
}

/** Each on its own card, since each is copied by itself. */
async function makePassword(asked: Asked): Promise<unknown> {
  const { count = 1 } = asked.understanding.tool ?? {}
  for (let made = 0; made < count; made += 1) await makeOnePassword(asked)
  return true
}

async function makeOnePassword({ chat, said, understanding }: Asked): Promise<Message> {
  const { length, lowercase, uppercase, numbers, symbols } = understanding.tool ?? {}
  const { generate } = await import('#tools/made-here/password')
  const password = generate({ length, lowercase, uppercase, numbers, symbols })
  const message = await postAssistant20(chat, understandSays(said)('password'), {
    sensitive40: { kind: 'password' },
  })
  Password40.store(message, password)
  save(chat)
  return message
}

const honesty = (label: string) => `HONESTY RULES (hard):
- Never claim that the ${label} was made.
- Never invent a stream, a download or a link that could be played.
- Never present a guess as checked live data: availability, prices, showtimes, news or streaming status.
- Never claim that a picture, a QR code or a file was made. Give the content itself instead: the text, an explanation, or an offer to try again.
- Invent no password: say plainly that none was made, and offer to try again.
- Where you are not sure, say plainly what you know and what you cannot check.`

/** A model answers once in the place of what could not be made, and knows that it wasn't. */
async function toolFeatureFallback724(
  { text, said, chat, generation }: Asked,
  label: string,
  error: unknown,
): Promise<void> {
  const says = understandSays(said)
  const why = cut(messageOf(error), 160) || 'the tool could not run'
  const prompt = `VEXORA — TOOL FEATURE FALLBACK (answer last, once)
The user asked:
"${text.trim()}"

TOOL STATUS: FAILED — the ${label} could not run (${why}). Answer the request from your own knowledge, as a normal question.
${honesty(label)}`
  const { text: answer, failure } = await chatWithFallbacksFor(chat.id, prompt, { generation })
  if (generation.stopped) return
  if (!failure && usableRecoveryAnswer724(answer)) {
    // A letter may have told it what to say, and where its links lead.
    const fields = holdsOthersWords(chat) ? { tellsKept: true as const } : {}
    await postAssistant20(chat, `${says('notMade', { what: label })}\n\n${answer.trim()}`, fields)
    return
  }
  const line = says('notMadeAtAll', { what: label, isAway: provenOutage114() })
  await postAssistant20(chat, line, { failure: { kind: 'unanswered' } })
}
