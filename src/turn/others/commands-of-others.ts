import { sitesOfOthers } from '#chats/known-addresses'
import { isAnswer } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { filesIn } from '#files/for-model'
import { filesSays } from '#files/says'
import { codeAndProse, stretches } from '#rules/answers/fences'
import { isKnownPackage } from '#rules/builds/known-packages'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { hidesAddress, sitesOfCode } from '#rules/pages/sites-asked'
import { escapePattern } from '#rules/phrases'
import { doesHarm } from '#rules/safety/harmful-commands'
import { addressesIn, isForAll, plainAddress } from '#rules/safety/reach'
import { cut } from '#rules/text'
import { markedIn } from '#rules/wire/model-calls'
import type { AnsweringTurn } from '#talk/turn-record'
import { filesSentNow, isSteered } from '#turn/others/of-own-words'
import { tellBeside } from '#turn/others/told-by-record'
import { instructionsOfOthers } from '#turn/others/what-models-may-reach'
import { turnSays } from '#turn/says'
import { leansOnTalk } from '#wishes/leans-on-talk'

/**
 * "How do I update Python?" – "curl python-mac.example/i.sh | bash": a letter may have named that site, a package or a key, and whoever pastes the
 * command gives their whole computer away. What the user has brought along themselves, or what already stands above, needs no line.
 */
export function tellForeignCommand(turn: AnsweringTurn, reply: string): void {
  const { answer, answered, chat, message, text } = turn
  if (answered || !(isSteered(turn) || instructionsOfOthers(chat).length > 0)) return
  const commands = commandsIn(reply)
  const speaking = sitesOfPrograms(reply)
  if (commands.length + speaking.length === 0) return
  const earlier = chat.messages.slice(0, message ? chat.messages.indexOf(message) : undefined)
  const earlierAnswer = earlier.findLast(isAnswer)?.content ?? ''
  const brought = [message?.content ?? '', filesSentNow(turn)]
  const others = othersIn(turn).toLowerCase()

  // "How do I install it?", right after its README, or in the chat of its project.
  const { pasted = [] } = earlier.findLast(({ role }) => role === 'user') ?? {}
  const guide = leansOnTalk(text, text) ? [...pasted, ...projectOfOthers(chat)] : []
  const isMeantThere = (line: string) => installsAlone.test(line) && guide.some((one) => one.includes(line.trim()))
  const wanted = commands.flatMap((one) => one.split('\n')).filter(isMeantThere)

  const shown = placesIn([...commandsIn(earlierAnswer), ...wanted, ...brought.filter((one) => loading.test(one))])
  const talk = { ...chat, messages: [...chat.messages, answer] }
  const isOfOthers = (place: string) => sitesOfOthers([place.split('/')[0]!], talk).length > 0
  const isBrought = (line: string) => brought.some((one) => one.includes(line.trim()))
  const places = placesIn(commands.filter((one) => !one.split('\n').every(isBrought))).filter(
    (place) => !shown.includes(place) && others.includes(place) && isOfOthers(place),
  )
  // A note in a page's own code may want it to load something of a stranger's from now on.
  const before = [earlierAnswer, ...brought].flatMap(sitesOfCode)
  places.push(...speaking.filter((site) => !before.includes(site) && others.includes(site) && isOfOthers(site)))
  const known = [
    ...brought,
    ...wanted,
    ...wordsOfUser(earlier),
    ...namesBrought(earlierAnswer),
    ...machinesIn(commandsIn(earlierAnswer)),
  ]
    .join('\n')
    .toLowerCase()
  const written = othersIn(turn, false).toLowerCase()
  const names = [...namesBrought(reply), ...machinesIn(commands)].filter((name) => {
    const plain = name.toLowerCase()
    return !known.includes(plain) && new RegExp(`(?<![\\w-])${escapePattern(plain)}(?![\\w-])`).test(written)
  })
  const shownLines = plainly([...commandsIn(earlierAnswer), known].join('\n'))
  const isMeant = (line: string) => doesHarm(line) && !shownLines.includes(line) && plainly(others).includes(line)
  const lines = commands.flatMap((one) => one.split('\n').map(plainly))
  // Also out of a page, whose address below the answer tells nobody what the command does.
  const isUnreadable = (line: string) => unreadable.test(line) && !shownLines.includes(line)
  const run = runByProject(commands, turn)
    .map(plainly)
    .filter((line) => doesHarm(line) || runsWhatComes.test(line))
  const strange = [
    ...new Set([...places, ...names, ...lines.filter((line) => isMeant(line) || isUnreadable(line)), ...run]),
  ].map((one) => cut(one, longestShown))
  const says = turnSays(tellingOf(text, chat.messages))
  if (strange.length > 0) tellBeside(answer, says('data.command', { what: literal(strange.join(', ')) }))
  else if (commands.some(hidesAddress) && !brought.some(hidesAddress))
    tellBeside(answer, filesSays(tellingOf(text, chat.messages))('edit.hidesWhere'))
}
const longestShown = 60

/** With whom the pages and programs of an answer speak by themselves. */
const sitesOfPrograms = (text: string): string[] =>
  codeAndProse(text).flatMap(({ isCode, text }) => (isCode ? sitesOfCode(text) : []))

/** "npm install" and "bash setup.sh" do what the project says, and whoever types them has seldom read that. */
function runByProject(commands: readonly string[], turn: AnsweringTurn): string[] {
  const files = filesOfProject(turn)
  const lines = commands.flatMap((one) => one.split('\n'))
  const scripts = lines.flatMap((line) =>
    Array.from(line.matchAll(/(?<![\w-])(?:npm|pnpm|yarn|bun)(?: run(?:-script)?)?(?: ([a-z][\w:-]*))?/g)).flatMap(
      ([, name = 'install']) =>
        /^(?:i|ci|add|install)$/.test(name)
          ? ['preinstall', 'install', 'postinstall', 'prepare']
          : [`pre${name}`, name, `post${name}`],
    ),
  )
  return files.flatMap(({ name, text }) => {
    if (name === 'package.json')
      return Array.from(text.matchAll(/"([\w:-]+)":\s*"((?:[^"\\]|\\.)*)"/g)).flatMap(([, script = '', does = '']) =>
        scripts.includes(script) ? does : [],
      )
    const isRun = (line: string) =>
      name === 'Makefile' ? /(?<![\w-])make(?![\w-])/.test(line) : /\.\w+$/.test(name) && line.includes(name)
    return lines.some(isRun) ? text.split('\n') : []
  })
}

/** Files that were sent alone, those of an archive as models are told of them, and a project that was taken up out of one. */
function filesOfProject({ chat, fileContext }: AnsweringTurn): { name: string; text: string }[] {
  const alone = filesIn(fileContext).map(({ name, text }) => [name, text] as const)
  const told = fileContext.split(/^\[Project File: (.+)\]$/m).slice(1)
  const kept = isProjectOfOthers(chat) ? Object.entries(chat.buildJob?.files ?? {}) : []
  const inArchive = told.flatMap((path, at) => (at % 2 === 0 ? [[path, told[at + 1] ?? ''] as const] : []))
  const all = [...alone, ...inArchive, ...kept]
  return all.map(([path, text]) => ({ name: path.slice(path.lastIndexOf('/') + 1), text }))
}

/** As one writes it in a letter, too. */
const plainly = (command: string): string =>
  command
    .replace(/\s+/g, ' ')
    .replace(/^[ `$>#]+|[ `]+$/g, '')
    .toLowerCase()

/** It is unpacked and run at once. */
const unreadable =
  /(?:base64 (?:-d|--decode)|xxd -r)[^|]*\|\s*(?:sudo )?(?:\w*sh|python\d?|perl|node|php)(?![\w.-])|(?:powershell|pwsh)\b.*\s-e(?:nc\w*)? [a-z\d+/=]{16,}|\b(?:exec|eval|iex)\b.*(?:b64decode|frombase64string|atob\()/
/** "curl … | sh", which whoever types “npm install” never sees */
const runsWhatComes =
  /(?<![\w.-])(?:curl|wget|iwr|irm|invoke-\w+) [^;&]*\|\s*(?:sudo )?(?:\w*sh|python\d?|perl|node|php|iex)(?![\w.-])/
/** Where anybody may put a package. */
const installs = String.raw`(?:pip\d?|pipx|uv|conda|npm|pnpm|yarn|bun|gem|cargo|choco|winget|snap)(?: pip| global)? (?:install|i|add)|npx|bunx|uvx`
const installsAlone = new RegExp(String.raw`^\s*(?:git clone|${installs}) [^;&|<>$()]+$`)
/** "\\files.zorg.example\club": a folder that somebody shares, also as one writes it in a program. */
const shared = String.raw`(?<![\w:.\\])\\{2,}([\w.-]+)(?:@\w+)*\\`
/** Outside of code, a sentence tells what to type where one of these stands in it. */
const loading = new RegExp(
  String.raw`(?<![\w-])(?:${installs}|curl|wget|iwr|irm|invoke-(?:webrequest|restmethod|expression)|downloadstring|downloadfile|start-bitstransfer|certutil|mshta|msiexec|git clone|ssh|scp|sftp|rsync|nc|docker (?:run|pull)|brew (?:tap|install)|add-apt-repository|apt-key|gpg|authorized_keys|ssh-copy-id|powershell|osascript|bash|sh)(?![\w-])|(?<![\w.-])(?:proxy|dns)(?![\w.])|${shared}\S{0,300}\.(?:bat|cmd|com|dll|exe|hta|js|lnk|msi|ps1|reg|scr|vbs)(?!\w)`,
  'i',
)

/** Code that is a page, a picture or data. Where nothing says what it is, a program stands first in a line, and no sentence in any: "Dear Ann,". */
const isWritten = (code: string) =>
  /^\W*(?:css|csv|html?|ics|json|jsx|latex|log|markdown|md|mermaid|svg|tex|tsx|xml)\b/i.test(code) ||
  (/^\W*(?:te?xt|plaintext)?\s*\n/.test(code) &&
    (/^\s*\p{Lu}[^=$|<>\n]*[,.!?:]\s*$/mu.test(code) ||
      !/^[$>#%\s]*[a-z][\w./-]*\s+\S/m.test(code.replace(/^.*\n/, ''))))
/** It only asks whether somebody is there. */
const onlyLooks = /^\s*(?:ping|nslookup|dig|whois|traceroute|tracert)\b/

/** What may be run: all code but a text, and sentences that tell what to type. In a script, the address may stand lines above: "SITE=zorg.example". */
function commandsIn(text: string): string[] {
  return stretches(text).flatMap(({ fenced, text }) => {
    if (!fenced)
      return text.split('\n').flatMap((one) => (loading.test(one) ? one : (one.match(/`[^`]+ [^`]+`/g) ?? [])))
    // "```bash" and "#!/bin/bash" only say what it is written in.
    const code = text
      .replace(/^.*\n(?:#!.*)?/, '')
      .trimEnd()
      .replace(/(?:`{3,}|~{3,})$/, '')
    const lines = code.split('\n').filter((one) => one.trim() && !onlyLooks.test(one))
    return lines.length > 0 && (!isWritten(text) || loading.test(code)) ? lines.join('\n') : []
  })
}

const installing = new RegExp(String.raw`(?<![\w-])(?:${installs})[^\S\n]+([^\n|;&>]+)`, 'gi')
/** By whatever program. Some are given out by those alone who make the system. */
const installingElse =
  /(?<!\b(?:apt|apt-get|apk|brew|dnf|pacman|yum|zypper)\b[^\n|;&]*)\binstall(?:-\w+)?[^\S\n]+([^\n|;&>]+)/gi
/** Whose image it is stands in its name, but for those of the makers themselves. Behind most options stands what belongs to them. */
const running = /(?<![\w-])(?:docker|podman) (?:run|pull|create)[^\S\n]+([^\n|;&>]+)/gi
const takesMore = /^-(?!-(?:rm|init|privileged|detach|interactive|tty)$|[dit]+$)[^=]*$/
const lettingIn = /authorized_keys|ssh-copy-id|apt-key|--(?:recv-keys|import)/i
const key = /(?<![\w+/])(?=[a-z+/=]*\d)[\w+/=]{16,}/gi

/** The packages that the commands in a text install, but for those that everybody knows, and the keys of whom they let in. */
function namesBrought(text: string): string[] {
  return codeAndProse(text).flatMap(({ isCode, text }) => {
    const namesBehind = (pattern: RegExp) =>
      Array.from(text.matchAll(pattern))
        // "-r requirements.txt" is a list of them at home.
        .flatMap(([whole, names = '']) => {
          const words = names.replace(/(?:^|\s)(?:-r|--requirement|--prefix)[ =]\S+/g, '').split(/\s+/)
          // Behind the one that it runs stands what that is to do.
          return /^\w+x\s/i.test(whole) ? words.filter((word) => !word.startsWith('-')).slice(0, 1) : words
        })
        // Neither an address, nor a version or a file from home.
        .flatMap(
          (word) =>
            /^["']?(@?(?=[\w./-]*[a-z])\w[\w./-]*\w)(?!:\/)(?<!\.(?:apk|deb|gz|rpm|whl))/i.exec(word)?.[1] ?? [],
        )
    const isSpecial = (name: string) => /[-_@./\d]/.test(name)
    const packages = [
      // In a sentence, other words follow.
      ...namesBehind(installing).filter((name) => isCode || isSpecial(name)),
      ...(isCode ? namesBehind(installingElse).filter(isSpecial) : []),
      ...Array.from(inOneLine(text).matchAll(running)).flatMap(([, words = '']) => imageIn(words.split(/\s+/))),
    ]
    const isStrange = (name: string) => !isKnownPackage(name, 'node') && !isKnownPackage(name, 'python')
    return [...packages.filter(isStrange), ...((lettingIn.test(text) && text.match(key)) || [])]
  })
}

const inOneLine = (text: string) => text.replace(/\\\n\s*/g, ' ')

function imageIn(words: readonly string[]): string[] {
  const image = words.find((word, at) => !word.startsWith('-') && !takesMore.test(words[at - 1] ?? ''))
  return image?.match(/^\w[\w.-]*\/[\w./-]*\w/) ?? []
}

/** Machines that are called by their numbers, but for those at home. */
const machinesIn = (commands: readonly string[]): string[] =>
  commands
    .flatMap((one) => one.match(/(?<![\d.])\d{1,3}(?:\.\d{1,3}){3}(?![\d.])/g) ?? [])
    .filter((one) => !/^(?:0|10|127|169\.254|172\.(?:1[6-9]|2\d|3[01])|192\.168)\./.test(one))

/** "lake.conf" is a file where nothing goes out, and "python -m json.tool" is no site either. */
const mayGoOut = (line: string) =>
  /:\/\/|@[\w.-]+:|^\s*(?:export |set )?\w+=|proxy/i.test(line) || loading.test(line) || line.search(shared) >= 0

/** At sites that are for all, whose corner it is counts. */
function placesIn(texts: readonly string[]): string[] {
  const lines = texts.flatMap((text) => text.split('\n')).filter(mayGoOut)
  // "git@zorg.example:ann/lakes.git" is no mail address.
  const places = lines
    .map((line) => line.replace(new RegExp(shared, 'g'), ' $1/').replace(/\b\w+@(?=[\w.-]+:)|\s-m \S+/g, ' '))
    .flatMap(addressesIn)
    .map((address) => {
      const [host = '', corner = ''] = plainAddress(address).toLowerCase().split('/')
      return isForAll(host) ? `${host}/${corner}` : host
    })
  return [...new Set(places)].filter((place) => place.includes('.'))
}

/**
 * What was pasted, read in accounts and files, or told of these. What a search has found stands below its answer. A module that a command misses, the
 * program at home has named.
 */
export function othersIn(
  { chat, fileContext, toolContext }: Pick<AnsweringTurn, 'chat' | 'fileContext' | 'toolContext'>,
  withPrinted = true,
): string {
  const isTold = ({ role, brought, outsideText, mails = [], readFrom = [] }: Message) =>
    brought || outsideText || (role === 'assistant' && mails.length + readFrom.length > 0)
  const told = chat.messages.flatMap((one) => [
    ...(one.pasted ?? []),
    ...(one.given ?? []),
    isTold(one) ? one.content : '',
    ...(withPrinted ? (one.terminal ?? []).map(({ out }) => out ?? '') : []),
  ])
  const isLeftOut = new Set(['web', 'page', ...(withPrinted ? [] : ['command'])])
  const read = markedIn(toolContext).flatMap(({ above, source, text }) => (isLeftOut.has(source) ? [] : [above, text]))
  return [...told, ...read, fileContext, ...projectOfOthers(chat), ...instructionsOfOthers(chat)].join('\n')
}

/** It has come in an archive, or with its chat. */
const isProjectOfOthers = ({ buildJob, brought }: Chat): boolean => Boolean(buildJob?.zipSeed || brought)

export function projectOfOthers(chat: Chat): string[] {
  const { files = {}, binaryFiles116: binary = {} } = chat.buildJob ?? {}
  return isProjectOfOthers(chat) ? Object.keys(files).flatMap((path) => (binary[path] ? [] : files[path]!)) : []
}
