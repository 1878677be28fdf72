import { listed } from '#rules/phrases'
import { oneLine, textOf } from '#rules/text'

const longestName = 40
const mostWords = 8

const articles =
  /^(?:(?:an?|the|my|our|eine?n?|die|der|das|den|meine?n?|unsere?n?|una?|mi|mis|nuestr[oa]|une?|mon|ma|mes|notre|il|la|le|uma?|meu|minha)\s+|(?:un|l)['’]|一个|一個|个|個)/i
/** From there on it is told what the thing does, and no longer what it is. */
const goesOn =
  /[,;:!?()–—，。、：]|(?<!\d)\.(?!\w)|\s-\s|(?<!\s(?:für|an|auf|aus|bei|durch|gegen|in|nach|ohne|über|unter|von|vor|zwischen))\s(?:die|der|das)\s.*|\s(?:(?:para|pour|per) (?:que|che)|that|which|where|who|whose|when|so|to|with|from|in which|wo|womit|mit|um|zum|zur|que|donde|con|qui|où|avec|che|dove|com|onde)\s.*/i

const wants =
  /^.*?(?<!\p{L})(?:build|make|create|code|program|develop|need|needs|want|wants|like|love|bau\w*|mach\w*|erstell\w*|programmier\w*|brauch\w*|möcht\w*|hätt\w*|will|wollen|haz\w*|crea\w*|necesit\w*|quier\w*|fais|crée\w*|veux|voudrais|besoin|voglio|vorrei|serve|faça|faz|crie|quero|preciso)(?!\p{L})[^,.;:]{0,20}?\s(?:d['’])?(?=(?:an?(?! (?:die|der|das|den|dem|alle|mein|unser))|eine?n?|una?|une?|uma?)\s|(?:something|sth|etwas|was|algo|quelque chose|qualcosa)(?!\p{L}))/iu

const isOne =
  /^(?:(?:it|this)(?:['’]s| is| will be| should be)|(?:es|das) (?:ist|wird)|c['’]est|ce sera|es|será|è|sarà|é)\s+(?=(?:an?|eine?|una?|une|uma?)\s)/i

/** Of "It is a shop for tea" and "My sister needs a page with the way there", what is to be built. */
export function thingWanted(order: string): string {
  const text = oneLine(order).replace(isOne, '')
  return articles.test(text) && !/^(?:my|mein|mi |mon |ma |mes |meu|minha|our|unser|nuestr|notre)/i.test(text)
    ? text
    : text.replace(wants, '')
}

/** What is wanted, and not yet told: "something to keep score", "was zum Schicken" */
const untold = /^(?:i (?:need|want) )?(?:something|sth|stuff|thing|etwas|was|algo|quelque chose|qualcosa)(?!\p{L})/iu
const ofSomebody =
  /^(?:my|our|meine?n?|unsere?n?|mi|mis|nuestr[oa]|mon|ma|mes|notre|mia|mio|meu|minha|we|i|wir|ich|nous|je)\s/i

/** "My sister gets married on 12 June" tells why something is wanted, and "My wedding page" what it is. */
function isThing(told: string, thing: string): boolean {
  return !untold.test(thing) && !(ofSomebody.test(told) && thing.split(' ').length > 3)
}

/** "A little to-do list where I can tick things off" is about a little to-do list. */
function thingIn(wanted: string): string {
  return thingWanted(wanted).replace(articles, '').split(goesOn, 1)[0]!.trim()
}

/** "Web" names nothing: what it is with or for says more, unlike "8 a day". */
const goesWith = /^(?:with|for|about|mit|für|über|con|para|sobre|avec|pour|sur|per|su|com)\s/i
const bare =
  /^(?:app|web ?site|web ?page|web|site|page|program|(?:web)?seite|programm|página(?: web)?|sitio(?: web)?|aplicación|appli(?:cation)?|sito(?: web)?|applicazione|aplicativo)$/i

/**
 * What people would call a project, in a sentence: "to-do list". A model's proposal counts as long as it is a name, and
 * made of what the user has said. Empty when nothing short is known.
 */
export function projectNameOf(proposed: string, claims: readonly string[]): string {
  const said = claims.join('\n')
  const fits = (name: string) =>
    name.length > 1 && name.length <= longestName && name.split(' ').length <= mostWords && /\p{L}/u.test(name)
  const planned = oneLine(proposed).replace(articles, '')
  const [first = '', next = ''] = claims
  const thing = thingIn(first)
  const whole = bare.test(thing) && goesWith.test(next) && `${thing} ${next.charAt(0).toLowerCase()}${next.slice(1)}`
  const isNamed = isThing(thingWanted(first), thing) && !bare.test(thing)
  const name = [isDrawnFrom(planned, said) && planned, whole, isNamed ? thing : planned].find((one) => one && fits(one))
  return name ? asWritten(name, said) : ''
}

/** What a page calls itself, where nobody has named it: "Score keeper" of "Score keeper – whist". */
export function nameInTitle(page: string): string {
  const [title = ''] = (/<title[^>]*>([^<]*)/i.exec(page)?.[1] ?? '').split(/\s[-–—|·:]\s/, 1)
  const name = oneLine(title.replace(/&amp;/g, '&'))
  return name.length <= longestName &&
    /\p{L}{2}/u.test(name) &&
    !bare.test(name) &&
    !/^(?:(?:document|untitled(?: document)?|index|home)$|[{<])/i.test(name)
    ? name
    : ''
}

/** Compounds and endings differ: "Hauptstadt-Quiz" is made of "ein Quiz über Hauptstädte". */
function isDrawnFrom(name: string, said: string): boolean {
  const text = said.toLowerCase()
  const isCompact = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/.test(name)
  const stems = name.toLowerCase().match(isCompact ? /[\p{L}\p{N}]{2}/gu : /[\p{L}\p{N}]{4}/gu) ?? []
  // "Dog app" has none of four letters.
  const words = name.toLowerCase().match(/(?<!\p{L})(?!app|web|the|for|and|pro)\p{L}{3}(?!\p{L})/gu) ?? []
  return (
    stems.some((stem) => text.includes(stem)) ||
    words.some((word) => new RegExp(`(?<!\\p{L})${word}`, 'u').test(text)) ||
    (stems.length + words.length === 0 && text.includes(name.toLowerCase()))
  )
}

/** The user knows best what is written large. */
function asWritten(name: string, said: string): string {
  const place = said.toLowerCase().indexOf(name.toLowerCase())
  return place < 0 ? name : said.slice(place, place + name.length)
}

/** The same as the name of a file, without its ending. */
export function fileNameOf(name: string): string {
  return name
    .toLowerCase()
    .replace(/['’]/g, '')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, '-')
    .replace(/^-+|-+$/g, '')
}

const openings = listed('build, create, make, write, generate, implement, develop, code, please, a, an, the')

/** A few words for a build, from its description or else its name. */
export function oc2DeriveDescription130(spec: string, projectName: string): string {
  const described = tellingWords(spec)
  const words = described.length >= 3 ? described : tellingWords(projectName)
  const [first, ...others] = words.slice(0, 5)
  return first ? [first.toLowerCase(), ...others].join(' ') : 'build project'
}

function tellingWords(text: string): string[] {
  const [sentence = ''] = oneLine(textOf(text).replace(/[*_`#>[\]()]/g, ' ')).split(/(?<=[.!?])\s/, 1)
  const words = sentence.split(' ').filter(Boolean)
  while (words.length > 1 && openings.includes(words[0]!.toLowerCase())) words.shift()
  return words
}
