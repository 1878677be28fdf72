/*
 * Turns one message into at most one wish about the files of a build, and returns it as a record
 * without touching any file. File names are found first, with a pattern built from the project's
 * own paths, and their number decides the way: a renaming is tried before all else, several names
 * can only be a deletion, none leads to withoutName, and one is tested for the remaining wishes in
 * turn. Each test compares the words around the name with word lists, and a word that fits none of
 * them makes the result null. The paths in a result come from the project, while want holds what
 * the user typed.
 */
import type { FileAsk } from '#builder/finished/files-on-request'
import type { BuildJob } from '#builder/job/job-record'
import { folded } from '#rules/asks/order-words'
import { withoutPoliteness } from '#rules/asks/politeness'
import { partIn } from '#rules/asks/text-parts'
import { movedTo } from '#rules/builds/moved-file'
import { fileCalled } from '#rules/builds/project-paths'
import { fuzzyFileCands100 } from '#rules/language/spelling'
import { fuzzyNormCmd100, typoCanon100 } from '#understand/typos'
import { eachSayingOf, isOneOf, saying, sayingOnly, signsOf } from '#wishes/patterns'
import { says } from '#wishes/said'

/**
 * What a message wants with the files of a finished build. Each of its words has to belong to such a wish: "delete
 * main.css" removes a file, "delete the comments in main.css" and "show the time in index.html" change one.
 */
export function fileAskOf(text: string, job: BuildJob, isAtHand: boolean): FileAsk | null {
  const said = withoutPoliteness(text)
  // Past 160 characters a message is taken to say more than a wish for a file.
  if (!said || said.length > longest) return null
  const paths = Object.keys(job.files ?? {})
  const { part, rest: message } = partIn(said) ?? { rest: said }
  const names = Array.from(message.matchAll(fileName(paths)), ([name]) => name)
  // This has to come before names are counted: "rename main.css to style.css" holds two names and
  // would otherwise be read as a deletion of several files.
  const renaming = renameOf(message, names[0], paths)
  if (renaming) return renaming
  if (names.length > 1) return deleteSeveral(message, names, paths)
  if (names.length === 0) return withoutName(message, paths, isAtHand)
  // "no file, just show main.css" would fail on its own words if the phrase stayed in. kindOf
  // still gets the whole message, since the phrase decides between printing and sending.
  const plain = message.replace(noFile, ' ')
  const [before, after] = plain.split(names[0]!).map(wordsOf) as [string[], string[]]
  const want = names[0]!.replace(/^\.\//, '')
  // Null where the project has no such file; "app.js" becomes "js/app.js". Most results below pass
  // that null on, so whoever handles them has to expect it.
  const path = called(paths, want)
  const words = [...before, ...after]
  const isAsked =
    before.every(any(sends, prints, besideOrder, besideFile, code)) && after.every(any(sends, prints, behind, code))
  // A part of a text can be printed and nothing else, and the file has to exist.
  if (part) return isAsked && path ? { type: 'print', path, want, part } : null
  // A question mark at the end keeps "delete main.css?" from removing anything.
  if (!/[?？]$/.test(message) && isDelete(before, after)) {
    // Similar names are looked up only if the exact one isn't there. One neighbour is given as the
    // path, several leave the path null and go into candidates, and with none the deletion keeps
    // the typed name alone.
    const near = path ? [] : fuzzyFileCands100(want, paths)
    if (near.length === 1) return { type: 'delete-fuzzy100', path: near[0]!, want }
    if (near.length > 1) return { type: 'delete-fuzzy100', path: null, want, candidates: near }
    return { type: 'delete', path, want }
  }
  if (words.some(exists) && before.every(any(exists, besideFile)) && after.every(any(exists, within))) {
    return { type: 'exists', path, want }
  }
  // every() is true of an empty list, so a message that is nothing but "main.css" passes isAsked.
  // The some() demands a word that really asks for something.
  if (isAsked && words.some(any(sends, prints, code))) return { type: kindOf(message, words), path, want }
  // A file that the manifest lists and the build doesn't have. An order to write it counts as
  // asking for that file; writing one that exists is a change and gives null.
  const isPlanned = !path && fileCalled(job.manifest?.map((entry) => entry.path) ?? [], want) !== null
  const isOrder =
    words.some(writes) && before.every(any(writes, besideOrder, besideFile)) && after.every(any(writes, behind))
  return isPlanned && isOrder ? { type: 'file', path: null, want } : null
}

const longest = 160

const endings =
  'js|mjs|cjs|ts|json|html|css|md|txt|py|yml|yaml|toml|xml|csv|sh|env|example|java|go|php|rb|jsx|tsx|svg|png|jpe?g|sql'

/** Also endings that only this project has. */
function fileName(paths: readonly string[]): RegExp {
  // A project with "notes.tex" adds "tex". Just letters and digits are taken, so nothing needs
  // escaping in the pattern below.
  const own = paths.flatMap((path) => /\.([a-z\d]{1,8})$/i.exec(path)?.[1] ?? [])
  const all = [endings, ...new Set(own)].join('|')
  const bare = new Set(paths.flatMap((path) => bareName.exec(path)?.[1] ?? []))
  const names = [`[\\w.-]{0,80}\\.(?:${all})`, ...bare].join('|')
  // The lookarounds keep a match from starting or ending inside a longer name or path, yet let a
  // full stop end the sentence. They also make "data.json" go on past "js" to "json". \w knows no
  // Chinese letters, so the name in "把main.css删掉" is found without blanks.
  return new RegExp(`(?<![\\w./-])(?:\\./)?(?:[\\w-]+/){0,9}(?:${names})(?![\\w/-]|\\.\\w)`, 'gi')
}

/** "Makefile" and "LICENSE"; "the readme" is README.md. */
const bareName = /(?:^|\/)([A-Z][a-z]{2,8}file|[A-Z]{4,16})(?:\.md)?$/

/**
 * The second try is for names given without their ending, as "readme" for README.md.
 */
const called = (paths: readonly string[], name: string) => fileCalled(paths, name) ?? fileCalled(paths, `${name}.md`)

const littleSigns = new RegExp(signsOf('littleSigns'), 'g')
/** Chinese has no blanks, so what only belongs to the sentence is cut out. */
const wordsOf = (text: string) =>
  folded(text)
    .replace(littleSigns, ' ')
    .split(/[^\p{L}\d']+/u)
    .filter(Boolean)

type Test = (word: string) => boolean
/**
 * Used with every(), this lets an empty side of the name pass, so a branch that needs a verb has
 * to ask for it with some().
 */
const any =
  (...tests: Test[]): Test =>
  (word) =>
    tests.some((test) => test(word))

/** "Take main.css" chooses it. */
const deletes = (word: string) => (says(word, 'take') && !says(word, 'choose')) || deletesToo(word)
const deletesToo = isOneOf('deletesFile')
const sends = isOneOf('sendsFile')
const prints = isOneOf('printsFile')
const code = isOneOf('codeOfFile')
const writes = isOneOf('writesFile')
const besideOrder = isOneOf('besideOrder')
const besideFile = isOneOf('besideFile')
const within = isOneOf('inProject')
const again = isOneOf('again')
const behind = isOneOf('inProject', 'again', 'behindFile')
const exists = isOneOf('isThere')
const of = isOneOf('of')

/** "Remove it from main.css" changes that file. */
function isDelete(before: readonly string[], after: readonly string[]): boolean {
  // Misspelt verbs count before the name alone, and from four letters on: "delte index.html"
  // works, while a short word is never bent into a verb. Behind the name stands the verb of
  // "Kannst du main.css löschen", which has to be spelt right.
  const isVerb = (word: string) => deletes(word) || (word.length > 3 && deletes(typoCanon100(word) ?? ''))
  const mayStand = before.every(any(isVerb, besideOrder, besideFile)) && after.every(any(deletes, within, again))
  return mayStand && (before.some(isVerb) || after.some(deletes)) && !before.some(of)
}

const renames = isOneOf('renamesFile')
const behindNewName = isOneOf('behindNewName')
const ordersRename = saying('renamesFile')
/**
 * Anchored at the start, because it is run on what follows the old name. The new name has to end
 * in a letter, digit or underscore, so the full stop of the sentence stays out of it.
 */
const newName = new RegExp(
  `^[\\s"'“”„\`*]*(?:${eachSayingOf('newName')})\\s*["'“”„\`*]*(?<to>[\\p{L}\\d_.][\\p{L}\\d_./-]*[\\p{L}\\d_])["'“”\`*]*(?<rest>.*)$`,
  'isu',
)

/** "Rename main.css to style.css", and nothing else in the same breath. */
function renameOf(message: string, name: string | undefined, paths: readonly string[]): FileAsk | null {
  if (!name) return null
  const at = message.indexOf(name)
  const { to, rest } = newName.exec(message.slice(at + name.length))?.groups ?? {}
  // In "Benenne bitte app.js in start um" the new name is "start" and the rest is "um", which
  // belongs to the verb. In "rename main.css to style.css and make it dark" the rest holds words
  // of another order, and nothing is renamed.
  const [before, after] = [wordsOf(message.slice(0, at)), wordsOf(rest ?? '')]
  const isOnly = before.every(any(renames, besideOrder, besideFile)) && after.every(any(renames, again, behindNewName))
  if (!to || !isOnly || !ordersRename.test(message)) return null
  const want = name.replace(/^\.\//, '')
  const path = called(paths, want)
  // A file that isn't there still gives a renaming, with a null path and the new name worked out
  // from the typed one.
  return { type: 'rename', path, want, to: movedTo(path ?? want, to) }
}

/** "Delete main.css and app.js": each has to be there, since a question about several names would confuse. */
function deleteSeveral(message: string, names: readonly string[], paths: readonly string[]): FileAsk | null {
  const found = names.map((name) => called(paths, name))
  const [first, ...others] = found.filter((path) => path !== null)
  // Both checks are needed. Two names for one file make the set smaller, but one unknown name
  // doesn't, as null counts as a member: for two names with one unknown the set has two, and the
  // list of found paths has one.
  if (!first || new Set(found).size < names.length || others.length + 1 < names.length) return null
  if (/[?？]$/.test(message)) return null
  const parts: string[][] = []
  let rest = message
  for (const name of names) {
    const place = rest.indexOf(name)
    // Collects the words in front of each name. "delete main.css and app.js" gives ["delete"] and
    // ["and"]; a comma gives no word at all and so passes as a list too.
    parts.push(wordsOf(rest.slice(0, place)))
    rest = rest.slice(place + name.length)
  }
  const [before = [], ...between] = parts
  const isList = between.flat().every(isOneOf('and'))
  return isList && isDelete(before, wordsOf(rest)) ? { type: 'delete', path: first, want: names[0]!, others } : null
}

const [asFile, noFile] = [saying('asFile'), saying('noFile')]

/** "Show me app.js" sends it, "show me the code of app.js" prints it. */
function kindOf(message: string, words: readonly string[]): 'file' | 'print' {
  const isPrint = noFile.test(message) || words.some(any(prints, code))
  // Asking for a file outright wins: "give me the code of app.js as a file" is sent although
  // "code" alone would print it.
  return isPrint && !asFile.test(message) ? 'print' : 'file'
}

const fileWords = isOneOf('files')
const lists = isOneOf('listsFiles')
const besideList = isOneOf('besideList')
const asksWhatIsInside = sayingOnly('whatIsInside')
const missing = isOneOf('missing')
const pronouns = isOneOf('theOne')
/** "List my files" may mean those of a drive. */
const ofOthers = saying('myFiles')

function withoutName(message: string, paths: readonly string[], isAtHand: boolean): FileAsk | null {
  // Where no path is given, want is empty, so these results can't be told by a name.
  const ask = (type: FileAsk['type'], path: string | null = null): FileAsk => ({ type, path, want: path ?? '' })
  const plain = folded(message).replace(/[\s.!?。！？]+$/g, '')
  const said = fuzzyNormCmd100(plain)
  const wordsIn = (text: string) => text.split(/[^\p{L}\d']+/u).filter(Boolean)
  const words = wordsIn(said)
  // "Sind" is no misspelt "find".
  const isInventory = [words, wordsIn(plain)].some(
    (words) =>
      words.some(fileWords) &&
      words.some(lists) &&
      words.every(any(fileWords, lists, besideList, besideOrder, besideFile, within)),
  )
  // The check for files of others holds back just the reading by single words; a fixed question
  // about what is inside counts regardless.
  if ((isInventory && !ofOthers.test(said)) || asksWhatIsInside.test(said)) return ask('inventory')
  const isMissing = words.some(missing) && words.some(fileWords) && words.some(writes)
  if (isMissing && words.every(any(missing, fileWords, writes, besideOrder, besideFile, within, again)))
    return ask('missing')
  // "Send it" may mean a mail that waits for that.
  if (!isAtHand || paths.length !== 1) return null
  // Reached with exactly one file, right behind the build. "send it to Anna" fails here because of
  // the words that belong to no list.
  const isAsked =
    words.some(any(sends, prints)) && words.every(any(sends, prints, code, besideOrder, besideFile, pronouns, behind))
  return isAsked ? ask(kindOf(message, words), paths[0]!) : null
}
