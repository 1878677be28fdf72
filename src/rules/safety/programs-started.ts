/** A program that a command starts, and the words behind its name. What stood in quotes is one word. */
export interface Started {
  name: string
  words: string[]
  /** What the program before it writes goes in here. */
  isPiped: boolean
}

const quoted = /\\(.)|\$?'([^']*)'|\$?"((?:[^"\\]|\\.)*)"|\$?["']|\\$/gs
/** What follows the line that begins a here-document. */
const document = /(?<!<)<<-?[ \t]*["'\\]?\w[^\n]*\n(.*)/s
/** Stands for a sign that means something to the shell, but not within quotes; and for a blank there. */
const [sign, blank] = ['\0', '\x01']

/**
 * The shell drops quotes and backslashes anywhere in a word, and joins two lines where a backslash ends the first:
 * `s"u"do` is sudo. What it takes for plain text there, and in a here-document, starts nothing.
 */
export function asRead(command: string): string {
  return withoutQuotes(command).replaceAll(blank, ' ')
}

function withoutQuotes(command: string): string {
  const [found, text = ''] = document.exec(command) ?? []
  const commands = found ? command.slice(0, command.length - text.length) : command
  const read = commands.replace(quoted, (_, escaped?: string, single?: string, double?: string) => {
    if (escaped !== undefined) return escaped === '\n' ? '' : /\s/.test(escaped) ? ' ' : asText(escaped)
    if (single !== undefined) return asText(single)
    if (double === undefined) return ''
    const inside = double.replace(/\\\n/g, '')
    const runsInside = /`|\$\(/.test(inside.replace(/\\./gs, ''))
    return (runsInside ? inside : asText(inside)).replaceAll('\\', '')
  })
  // The blank before it keeps a text of a single word from reading like a program's name.
  return text ? read + blank + asText(text) : read
}

function asText(quotedText: string): string {
  return quotedText.replace(/[|;&<>()`*?[{]/g, sign).replace(/\s/g, blank)
}

/** What may stand before the name of a program. */
const before = /^(?:\w+\+?=.*|-.*|then|do|else|elif|if|while|until|time|env|exec|command|builtin|nohup|[!{}])$/i
/** These take commands as a text. */
const shells = /^(?:(?:ba|z|da|fi|k)?sh|eval|watch)$/
/** These run a program that stands among their words, `find` one behind "-exec". */
const wrappers =
  /^(?:xargs|timeout|nice|ionice|setsid|stdbuf|busybox|systemctl|init|parallel|ssh|script|unshare|chroot)$/
/** Of the programs that they run only these matter, and not how often a text names them. */
const grave = /^(?:rm|dd|su|sudo|doas|ch(?:mod|own)|mkfs[\w.]*|shutdown|reboot|poweroff|halt)$/
const most = 20
const deepest = 3

const nameOf = (word: string) => word.replace(/^.*\//, '').toLowerCase()

/** Where a word stands decides what it means: "halt" is a program in `halt`, and none in `git commit -m "halt"`. */
export function startedBy(command: string, depth = 0): Started[] {
  const parts = withoutQuotes(command).split(/([|;&()`\n\r][|;&()`\s]*)/)
  return parts.flatMap((part, place) => {
    if (place % 2 === 1) return []
    const all = part.split(/[\s<>]+/).filter(Boolean)
    const start = all.findIndex((word) => !before.test(word))
    if (start < 0) return []
    const isPiped = /^\|&?\s*$/.test(parts[place - 1] ?? '')
    const own = { name: nameOf(all[start]!), words: all.slice(start + 1), isPiped }
    return [own, ...startedIn(own, depth)]
  })
}

function startedIn({ name, words }: Started, depth: number): Started[] {
  if (shells.test(name) && depth < deepest) {
    return startedBy(words.join(' ').replaceAll(sign, ';').replaceAll(blank, ' '), depth + 1)
  }
  const isRun = (word: string, at: number) => {
    const isThere = wrappers.test(name) || (name === 'find' && /^-(?:exec|ok)/.test(words[at - 1] ?? ''))
    return isThere && grave.test(nameOf(word))
  }
  const places = words.flatMap((word, at) => (isRun(word, at) ? at : [])).slice(0, most)
  return places.map((at) => ({ name: nameOf(words[at]!), words: words.slice(at + 1), isPiped: false }))
}
