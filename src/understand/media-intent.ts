import { anyOf } from '#rules/phrases'
import { textOf } from '#rules/text'

export type MediaIntent =
  | { type: 'video' | 'image'; prompt: string }
  | { type: 'pdf'; name: string; body: string; convert: boolean }
  | { type: 'compress' | 'chat' }

interface Medium {
  /** What the message says, in lower case, when it wants such a thing made. */
  asked(text: string): boolean
  intent(text: string): MediaIntent
}

const quote = `["'“”‘’]`
const videoVerbs = anyOf('create, generate, make, render, produce, shoot')
const videoNouns = anyOf('video, clip, animation, animate, mp4, footage')
const imageVerbs = anyOf('create, generate, draw, make, show, paint')
const imageNouns = anyOf('image, picture, photo, illustration, art, logo, icon, portrait')
const pdfVerbs = anyOf('convert, make, create, export, turn, save')

const compressing = anyOf('compress, zip these, zip this')
const pdfPhrases = anyOf('pdf named, to pdf')
const converting = anyOf('convert, to pdf, as pdf', 'i')

const wantsImage = new RegExp(`${imageVerbs.source}.{0,30}${imageNouns.source}`)
const wantsPdf = new RegExp(`${pdfVerbs.source}.{0,40}${anyOf('pdf').source}`)
const videoOpening =
  /^(?:create|generate|make|render|produce|shoot)\s+(?:an?\s+)?(?:video|clip|animation)\s+(?:of\s+)?/i
const imageOpening =
  /^(?:create|generate|draw|make|show|paint)\s+(?:an?\s+)?(?:image|picture|photo|illustration|art|logo|icon|portrait)\s+(?:of\s+)?/i

const pdfName = new RegExp(String.raw`(?:named|called|titled?)\s+${quote}?([a-z0-9 _-]{2,48})`, 'i')
/** Runs to the end of its line: what follows an order to make a PDF belongs to the order. */
const pdfOrder = new RegExp(
  [
    String.raw`(?:create|make|generate|export|write|convert|turn|save)\s+(?:an?\s+)?(?:(?:image|file|text|this|it|them)\s*)?`,
    String.raw`(?:to\s+)?(?:a\s+)?pdf\s*(?:named|called|titled)?\s*${quote}?[^"'“”‘’\r\n]*${quote}?\s*`,
    String.raw`(?:(?:about|with|on|from|containing|for)\s*)?`,
  ].join(''),
  'i',
)

/** The first that is asked for decides. */
const media: Medium[] = [
  {
    asked: (text) => (videoNouns.test(text) && videoVerbs.test(text)) || /^(?:video(?!\w)|\/video)/.test(text),
    intent: (text) => ({ type: 'video', prompt: promptOf(text, /^\/video\s*/i, videoOpening) }),
  },
  {
    asked: (text) => wantsImage.test(text) || /^(?:(?:image|img|draw)(?!\w)|\/image)/.test(text),
    intent: (text) => ({ type: 'image', prompt: promptOf(text, /^\/image\s*/i, imageOpening) }),
  },
  {
    asked: (text) => compressing.test(text) || /^\/(?:zip|compress)/.test(text),
    intent: () => ({ type: 'compress' }),
  },
  {
    asked: (text) => wantsPdf.test(text) || text.startsWith('/pdf') || pdfPhrases.test(text),
    intent: (text) => ({
      type: 'pdf',
      name: pdfName.exec(text)?.[1]?.trim().replace(/\s+/g, '-') || 'Vexora-Document',
      body: promptOf(text, /^\/pdf\s*/i, pdfOrder),
      convert: converting.test(text),
    }),
  },
]

/**
 * Whether a message asks for a picture, a video, an archive or a PDF, by its gesture or in its words. For callers from
 * outside: the app itself reads its table of wishes.
 */
export function detectIntent(text: string): MediaIntent {
  const message = textOf(text)
  const lower = message.toLowerCase()
  return media.find(({ asked }) => asked(lower))?.intent(message) ?? { type: 'chat' }
}

/** What is left once the order itself is taken off; all of it, when the order was everything. */
function promptOf(text: string, gesture: RegExp, order: RegExp): string {
  return text.replace(gesture, '').replace(order, '').trim() || text
}
