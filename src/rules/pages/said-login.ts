import { addressIn } from '#rules/pages/address-in-text'
import { users } from '#rules/safety/secret-names'
import { struck } from '#rules/safety/struck'

/** Who signs in, by a message whose password was struck out: "as ann with ••••••", "annl / ••••••", "user: ann, pass: ••••••" */
export function userBeside(text: string): string {
  const mail = /(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/.exec(text)?.[0]
  const named = Array.from(text.matchAll(label), ([, name = '']) => name)
  const [, before = ''] = joined.exec(text) ?? []
  const beside = Array.from(text.matchAll(companion), ([, name = '']) => name)
  return [mail, ...named, before, ...beside].find((name) => name && isName(name)) ?? ''
}

const label = new RegExp(
  `(?:${users.source}|(?<!\\p{L})(?:as|als|como|comme|come)(?!\\p{L}))\\s*(?:[:=：]|is |ist |es |est |è |é )?\\s*["'“„«]?([\\w.@+-]+)`,
  'giu',
)
/** "Entro con rodrigo, la clave es ••••••" */
const companion = /(?<!\p{L})(?:with|mit|con|avec|com)\s+["'“„«]?([\w.@+-]+)/giu
const joined = new RegExp(
  `(?<![\\w.@+-])([\\w.@+-]+)["'”“»]?(?:\\s*(?:[/|:,(]|and|und|y|et|e|with|mit|con|avec|com|和)\\s*|\\s*\\n\\s*)["'“„«]?${struck}`,
  'iu',
)
const isName = (word: string) =>
  !(addressIn(word) && !word.includes('@')) &&
  !/^(?:user|login|for|at|on|für|bei|de|para|en|pour|sur|per|su|no|na|em|and|und|y|et|e|with|mit|con|avec|com|my|mein|mi|mon|pw|pass\w*)$/i.test(
    word,
  )
