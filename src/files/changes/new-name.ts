import { escapePattern } from '#rules/phrases'
import { safeFilename } from '#rules/safety/paths'

const verb = `(?:rename|name|call|benenne?|umbenennen|nenne?|renombra|llama|renomme|appelle|rinomina|chiama|renomeie|renomeia|chame|重命名|改名)`
const it = `(?:it|this|that|(?:the|this) (?:file|document)|sie|es|(?:die|diese) datei|das dokument|lo|el (?:archivo|documento)|le (?:fichier|document)|il (?:file|documento)|o (?:arquivo|documento)|它|文件|这个文件)`
const link = `(?:to|into|as|in|zu|a|como|en|comme|em|para|为|成|叫)`
const rest = String.raw`(?:\s*(?:um|please|bitte|por favor))?[.!\s]*$`
// "Rename it to roof and add a line" wants more than a name, unless all of it stands in quotes.
const more = /,|(?<!\p{L})(?:and|then|und|dann|y|et|e)(?!\p{L})|并|然后/iu
const isQuoted = /["“”»][.!\s]*$/

/**
 * What a file is to be called by an order that wants nothing else: "Rename offer.docx to roof". Empty for any other, and
 * where the new ending would make another kind of file of it.
 */
export function newNameFor(request: string, name: string): string {
  const own = escapePattern(name)
  const order = new RegExp(
    String.raw`^\W*(?:\p{L}+ ){0,3}?${verb}\s*(?:["“„«]?${own}["”“»]?|${it})\s*(?:${link}\s+)?["“„«]?([^"“”»?？\n]{1,120}?)["”“»]?${rest}`,
    'iu',
  )
  const asked = order.exec(request.trim())?.[1]?.trim()
  if (!asked || (more.test(asked) && !isQuoted.test(request))) return ''
  const [ending = ''] = /\.\w{1,8}$/.exec(name) ?? []
  const [given = ''] = /\.[a-z]\w{1,7}$/i.exec(asked) ?? []
  if (given && given.toLowerCase() !== ending.toLowerCase()) return ''
  const now = safeFilename(given ? asked : asked + ending)
  return now === name ? '' : now
}
