import { addressIn } from '#rules/pages/address-in-text'
import { goesOn, users } from '#rules/safety/secret-names'
import { is, namesSite } from '#rules/safety/secret-shapes'
import { struck } from '#rules/safety/struck'

/** Who signs in, by a message whose password was struck out: "as ann with ••••••", "annl / ••••••", "user: ann, pass: ••••••" */
export function userBeside(text: string): string {
  // "… and send it to tom@lee.example"
  const mail = /(?<![\w.+-]|(?<!\p{L})(?:to|an|a|à|para)\s)[\w.+-]+@[\w-]+(?:\.[\w-]+)+/iu.exec(text)?.[0]
  // "As j.miller at club.example": where another word is the site, this one is a name.
  const isNamed = (label: string, name: string) =>
    !isSite(name) || (!/^login\s+\S+$/i.test(label) && namesSite(text.replace(name, '')))
  const named = Array.from(
    text.matchAll(label),
    ([all, quoted, name = '']) => quoted ?? (isNamed(all, name) ? name : ''),
  )
  const [, before = ''] = joined.exec(text) ?? []
  const beside = Array.from(text.matchAll(companion), ([, name = '']) => name)
  const others = [before, ...beside].filter((name) => isNamed('', name))
  return [mail, ...named, ...others].find((name) => name && !is(goesOn, name) && !isBetween.test(name)) ?? ''
}

/** "As user ann": only the word right before the name leads to it. A full stop behind it is none of its signs. */
const label = new RegExp(
  `(?:${users.source}|(?<!\\p{L})(?:as|als|como|comme|come)(?!\\p{L}|\\s+${users.source}(?![\\w.@+-])))(?:\\s+(?:for|at|on|für|bei|en|de|para|em|pour|sur|à|per|su|no|na)\\s+[^\\s:,]+)?\\s*(?:[:=：是]\\s*|is |ist |es |est |è |é )?(?:["“„«]([^"”“»\\n]{2,40})["”“»]|["'“„«]?([\\w.@+-]+(?<!\\.)))`,
  'giu',
)
/** "Entro con rodrigo, la clave es ••••••", "sono lucia.bassi", but neither "I'm late." nor "I'm 30" */
const companion =
  /(?:(?<!\p{L})(?:(?:with|using|mit|con|avec|com)\s+|(?:i['’]m|i am|bin|soy|suis|sono|sou|ben)\s+(?=[a-z]\w*(?:\.\w|[_\d])|\d{4}))|用\s*)["'“„«]?([\w.@+-]+(?<!\.))/giu
const joined = new RegExp(
  `(?<![\\w.@+-])([\\w.@+-]+)["'”“»]?(?:\\s*[/|:,(和\\n]\\s*|\\s+(?:and|und|y|et|e|with|mit|con|avec|com)\\s+|(?<=[\\d._][\\w.@+-]*(?<!\\.))\\s+)["'“„«]?${struck}`,
  'iu',
)
const isSite = (word: string) => !word.includes('@') && addressIn(word) !== ''
/** Words that only lead to the name, or to the password, also to the right one: "oops, ••••••". */
const isBetween =
  /^(?:the|an?|der|die|das|de[mnr]?|el|l[aeo]|il|o|mein\w*|m[aio]|mia|mon|minha|meu|this|diese\w*|est[ae]|questa|cette|pw|pass\w*|oops|oeps|ups|hoppla|huch|sorry|perd[oó]n|pardon|scusa|desculpa|no|nein|non|n[aã]o)$/i
