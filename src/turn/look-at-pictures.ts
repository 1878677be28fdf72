import { DEVICE_VISION } from '#core/config'
import type { Told } from '#core/says'
import { type Attachment, pagesToShow } from '#files/attachment'
import { dataUrlOf } from '#files/data-url'
import { filesSays } from '#files/says'
import { transcribeMediaAudio65 } from '#files/transcripts'
import { pinnedModel76 } from '#models/catalogue'
import { readsLittle } from '#models/long-talks/room-for-talk'
import { pickedModel76 } from '#models/picked-model'
import { earlierPictures, noteShown, savedPictures, shownWith } from '#models/pictures-shown-before'
import { usableRecoveryAnswer724 } from '#models/retries'
import { seesPictures } from '#models/sees-pictures'
import type { Picture } from '#models/types'
import {
  answerWithVision,
  lastVisionFails52,
  OWN,
  type RouteFailure,
  reasonOf,
  startLooking,
  type VisionImage,
  type VisionResult,
} from '#photos/ask-a-model'
import { enqueueVision61, visionQueueHasOnlineFail61, visionQueueWaitingLine61 } from '#photos/ask-again-later'
import { copyToLookAt } from '#photos/copy-to-look-at'
import { lastImage } from '#photos/latest-picture'
import { downscaleImageDataUrl76 } from '#photos/pictures'
import {
  answerFromOcrEvidence63,
  answerFromPdfEvidence35,
  extractImageOnlyPdf35,
  ocrMedia34,
} from '#photos/scanned-pages'
import { deadline } from '#relay/deadline'
import { detectVideoExplain } from '#rules/asks/video-asks'
import { untrusted } from '#rules/wire/model-calls'
import { findPriorImage20 } from '#talk/attachments'
import type { AnsweringTurn, Outcome } from '#talk/turn-record'
import { isFilesAlone } from '#turn/what-files-say'

const most = 10
/** A longer video is looked at, not listened to. */
const longestHeard = 300
/** What the services that stand in may take altogether. */
const patienceMs = 120_000

/**
 * Pictures go with the question to the model that answers, when it can look at them. For one that can't, somebody else
 * looks; where nobody does, the text in them was recognised before, and the answer says what it rests on.
 */
export async function lookAtPictures(turn: AnsweringTurn): Promise<Outcome> {
  const { chat, generation, message, answered } = turn
  if (answered || isFilesAlone(turn) || (await readPages(turn))) return 'next'
  const own = await ofThisMessage(turn)
  const linked = own.length > 0 ? [] : await ofLinkedVideo(turn)
  const pictures = [own, linked].find(({ length }) => length > 0) ?? (await ofEarlierMessages(turn))
  if (pictures.length === 0 && earlierPictures(chat.messages.slice(-recent)).size === 0) return 'next'
  // Those of earlier messages only come along.
  if (pictures.length > 0) generation.doing = 'Looking at the picture…'
  try {
    const { signal } = generation.controller
    if (await seesPictures(chat, signal)) {
      generation.pictures = pictures
      if (message && own.length > 0) noteShown(message, own)
      else await showLarge(turn)
      return 'next'
    }
    return pictures.length > 0 ? await letOthersLook(turn, pictures, signal) : 'next'
  } finally {
    generation.doing = undefined
  }
}

const recent = 14
const speaksOfPictures =
  /picture|photo|image|figure|diagram|chart|graph|drawing|bild|foto|grafik|skizze|imagen|dibujo|gráfic|图|照片/i

/** What was sent, and pictures in documents where they are meant. */
async function ofThisMessage({ chat, message, readable, text }: AnsweringTurn): Promise<readonly Picture[]> {
  const before = message && shownWith(message)
  if (before) return before
  const isMeant = speaksOfPictures.test(text)
  // Each large picture takes as much of its room as a page or two.
  const isSmall = message && readsLittle(pinnedModel76() || pickedModel76(chat))
  const sent = isSmall ? savedPictures(message) : (await Promise.all(readable.map(picturesOf))).flat()
  return [...sent, ...readable.flatMap((file) => documentPictures(file, isMeant))].slice(0, most)
}

/** After a reload only the small copies are at hand, and the next question may be about the small print. */
async function showLarge({ chat }: AnsweringTurn): Promise<void> {
  if (readsLittle(pinnedModel76() || pickedModel76(chat))) return
  for (const message of earlierPictures(chat.messages.slice(-recent)).keys()) {
    const { files = [] } = message
    if (shownWith(message) || !files.some(({ isReduced }) => isReduced)) continue
    noteShown(message, (await Promise.all(files.map((file) => picturesOf(file as Attachment)))).flat())
  }
}

const framesShown = 4

async function picturesOf(file: Attachment): Promise<Picture[]> {
  const { name, dataUrl, videoFrames } = file
  if (videoFrames) {
    return videoFrames.slice(0, framesShown).map((url, place) => ({ name: `${name}, moment ${place + 1}`, url }))
  }
  return /^data:image\//i.test(dataUrl ?? '') ? [{ name, url: await copyToLookAt(file) }] : []
}

function documentPictures(file: Attachment, isMeant: boolean): Picture[] {
  const { name, pdfDiagramPages65 = [], docxImages65 = [] } = file
  const scanned = pagesToShow(file).map((url, place) => ({ name: `${name}, page ${place + 1}`, url }))
  if (!isMeant) return scanned
  return [
    ...scanned,
    ...pdfDiagramPages65.map(({ page, url }) => ({ name: `${name}, page ${page}`, url })),
    ...docxImages65.map((one) => ({ name: `${name}: ${one.name}`, url: one.dataUrl })),
  ]
}

/** Pictures of a video whose link was sent. What is said in it is told beside them. */
async function ofLinkedVideo(turn: AnsweringTurn): Promise<readonly Picture[]> {
  const link = detectVideoExplain(turn.text)
  if (!link) return []
  const { generation } = turn
  const { signal } = generation.controller
  generation.doing = 'Fetching the video…'
  const video = await (await import('#tools/live/linked-video')).fetchLinkedVideo(link, signal)
  const speech = video && video.duration <= longestHeard ? (await transcribeMediaAudio65(video.file, signal)).text : ''
  generation.doing = undefined
  if (speech) turn.toolContext += `\n\n[What is said in the video]\n${untrusted(speech, 'video')}`
  return (video?.frames ?? []).map((url, place) => ({ name: `the linked video, picture ${place + 1}`, url }))
}

/** "What is on that photo?" may mean one that stands too far back to be seen with the talk, or one that was made here. */
async function ofEarlierMessages({ understanding, chat, message }: AnsweringTurn): Promise<readonly Picture[]> {
  if (!understanding?.refers_to_prior_image) return []
  const prior = findPriorImage20(chat, message?.id20 ?? '')
  if (prior) return (await Promise.all(prior.map((file) => picturesOf(file as Attachment)))).flat()
  const { image } = await lastImage(chat)
  return image ? [{ name: image.name, url: await inlined(image.dataUrl) }] : []
}

/** An address that only this page can open tells a model nothing. */
async function inlined(address: string): Promise<string> {
  if (!address.startsWith('blob:')) return address
  const blob = await (await fetch(address)).blob()
  const whole = dataUrlOf(new Uint8Array(await blob.arrayBuffer()), blob.type)
  return (await downscaleImageDataUrl76(whole)) ?? whole
}

/** A long document without text, as in handwriting: each page is read by itself, and the answer comes from that. */
async function readPages(turn: AnsweringTurn): Promise<boolean> {
  const { readable, text, chat, generation, answer } = turn
  const isLong = (file: Attachment) => file.pdfFailed && file.pageImages?.length && pagesToShow(file).length === 0
  if (!readable.some(isLong)) return false
  const { signal } = generation.controller
  if ((await startLooking({ chat, signal })).ways.length === 0) return false
  generation.doing = 'Reading the pages…'
  const evidence = await extractImageOnlyPdf35(readable.filter(isLong), text, { chat, signal })
  const reply = await answerFromPdfEvidence35(evidence, text, signal)
  generation.doing = undefined
  if (!usableRecoveryAnswer724(reply)) return false
  answer.content = reply
  Object.assign(turn, { answered: true, isOfOther: true })
  return true
}

const asImages = (pictures: readonly Picture[]): VisionImage[] => pictures.map(({ url }) => ({ url }))
const asFile = ({ name, url }: Picture): Attachment => ({ name, dataUrl: url })
const isPicture = ({ dataUrl, videoFrames, pageImages }: Attachment) => Boolean(dataUrl || videoFrames || pageImages)

async function letOthersLook(turn: AnsweringTurn, pictures: readonly Picture[], stop: AbortSignal): Promise<Outcome> {
  const { chat, text, readable, answer } = turn
  const { signal, met } = deadline(patienceMs, stop)
  const asking = { chat, signal, whenAsked: met }
  const result = await answerWithVision(asImages(pictures), text, asking).catch(() => null)
  met()
  if (result?.ok) {
    if (readable.every(isPicture)) Object.assign(turn, { answered: true, isOfOther: true }).answer.content = result.text
    else turn.seen = `[What the pictures show]\n${untrusted(result.text, 'picture')}`
    return 'next'
  }
  turn.unseen = true
  // Those of this message were searched for text when they were attached.
  const words = readable.length === 0 ? await ocrMedia34(pictures.map(asFile), { signal: stop }) : ''
  const reply = await answerFromOcrEvidence63(words, text, stop)
  if (usableRecoveryAnswer724(reply)) {
    answer.content = reply
    Object.assign(turn, { answered: true, isOfOther: true })
    return 'next'
  }
  const isTextKnown = readable.some((file) => file.text || file.attachmentId20)
  // It is saved with the message, and looks at one picture alone.
  const mayLookHere = DEVICE_VISION && !isTextKnown && result?.needsDownload
  if (mayLookHere) answer.smolvlm = { images: [smallCopies(turn, pictures)[0]!.url], question: text }
  if (isTextKnown || !result || !visionQueueHasOnlineFail61(result)) return 'next'
  answer.content = couldNotLook(turn, pictures, result)
  answer.failure = { kind: 'unanswered' }
  turn.answered = true
  return 'next'
}

/** Nobody answered who could have looked: the question is kept, and asked again when somebody is there. */
export function keepForLater(turn: AnsweringTurn): void {
  const { answer, generation } = turn
  const { pictures = [] } = generation
  if (!pictures.length || !['unanswered', 'document'].includes(answer.failure?.kind ?? '')) return
  const said = generation.attempts72?.findLast(({ err }) => err)?.err ?? 'PROVIDER_DOWN'
  const failed52 = [{ route: OWN, why: reasonOf({ message: said, code72: said }) }]
  answer.content = couldNotLook(turn, pictures, { ok: false, failed52 })
}

/** For what is saved: the large ones would fill the store. */
function smallCopies({ message }: AnsweringTurn, pictures: readonly Picture[]): readonly Picture[] {
  const saved = message ? savedPictures(message) : []
  return saved.length > 0 ? saved : pictures
}

function couldNotLook(turn: AnsweringTurn, pictures: readonly Picture[], result: VisionResult): string {
  const { chat, text, message } = turn
  const images = asImages(smallCopies(turn, pictures))
  const isKept = visionQueueHasOnlineFail61(result) && enqueueVision61(images, text, chat.id, message?.id20)
  const says = filesSays(chat)
  const next = isKept ? says.retell('sight', visionQueueWaitingLine61().trim()) : says('sight.again')
  return `${says('sight.failed')}${failLine52(result, chat)} ${next}`
}

const labels: Readonly<Record<string, string>> = {
  [OWN]: 'Your model',
  pollinations: 'Pollinations',
  gemini: 'Gemini',
  workersai: 'Workers AI',
  openrouter: 'OpenRouter',
  'offline model': 'the offline model',
}

/** Who failed, and why, as a sentence. Without a result, those of the call that ran out of time. */
export function failLine52(result: VisionResult | null, told: Told = ''): string {
  const failed: readonly RouteFailure[] = result && !result.ok ? result.failed52 : lastVisionFails52
  const says = filesSays(told)
  const part = (english: string) => says.retell('sight.of', english)
  const notes = failed.map(({ route, why }) => `${part(labels[route] ?? route)} ${part(why)}`)
  return notes.length > 0 ? ` ${notes.join(` ${says('sight.and')} `)}.` : ''
}

/** Whoever reads the answer must know that nobody has looked. */
export function unseenLine({ readable, chat }: AnsweringTurn): string {
  const hasText = readable.some((file) => isPicture(file) && file.text)
  return `*${filesSays(chat)(hasText ? 'sight.onlyText' : 'sight.unseen')}*`
}
