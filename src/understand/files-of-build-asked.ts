import type { FileAsk } from '#builder/files-on-request'
import type { BuildJob } from '#builder/job-record'
import { folded, isOf } from '#rules/asks/order-words'
import { withoutPoliteness } from '#rules/asks/politeness'
import { partIn } from '#rules/asks/text-parts'
import { movedTo } from '#rules/builds/moved-file'
import { fileCalled } from '#rules/builds/project-paths'
import { fuzzyFileCands100 } from '#rules/language/spelling'
import { anyOf } from '#rules/phrases'
import { fuzzyNormCmd100, typoCanon100 } from '#understand/typos'
import { says } from '#wishes/said'

/**
 * What a message wants with the files of a finished build. Each of its words has to belong to such a wish: "delete
 * main.css" removes a file, "delete the comments in main.css" and "show the time in index.html" change one.
 */
export function fileAskOf(text: string, job: BuildJob, isAtHand: boolean): FileAsk | null {
  const said = withoutPoliteness(text)
  if (!said || said.length > longest) return null
  const paths = Object.keys(job.files ?? {})
  const { part, rest: message } = partIn(said) ?? { rest: said }
  const names = Array.from(message.matchAll(fileName(paths)), ([name]) => name)
  const renaming = renameOf(message, names[0], paths)
  if (renaming) return renaming
  if (names.length > 1) return deleteSeveral(message, names, paths)
  if (names.length === 0) return withoutName(message, paths, isAtHand)
  const [before, after] = message.split(names[0]!).map(wordsOf) as [string[], string[]]
  const want = names[0]!.replace(/^\.\//, '')
  const path = called(paths, want)
  const words = [...before, ...after]
  const isAsked =
    before.every(any(sends, prints, asking, articles, code)) && after.every(any(sends, prints, behind, code))
  if (part) return isAsked && path ? { type: 'print', path, want, part } : null
  if (!/[?？]$/.test(message) && isDelete(before, after)) {
    const near = path ? [] : fuzzyFileCands100(want, paths)
    if (near.length === 1) return { type: 'delete-fuzzy100', path: near[0]!, want }
    if (near.length > 1) return { type: 'delete-fuzzy100', path: null, want, candidates: near }
    return { type: 'delete', path, want }
  }
  if (words.some(exists) && before.every(any(exists, articles)) && after.every(any(exists, within))) {
    return { type: 'exists', path, want }
  }
  if (isAsked && words.some(any(sends, prints, code))) return { type: kindOf(message, words), path, want }
  const isPlanned = !path && fileCalled(job.manifest?.map((entry) => entry.path) ?? [], want) !== null
  const isOrder = words.some(writes) && before.every(any(writes, asking, articles)) && after.every(any(writes, behind))
  return isPlanned && isOrder ? { type: 'file', path: null, want } : null
}

const longest = 160

const endings =
  'js|mjs|cjs|ts|json|html|css|md|txt|py|yml|yaml|toml|xml|csv|sh|env|example|java|go|php|rb|jsx|tsx|svg|png|jpe?g|sql'

/** Also endings that only this project has. */
function fileName(paths: readonly string[]): RegExp {
  const own = paths.flatMap((path) => /\.([a-z\d]{1,8})$/i.exec(path)?.[1] ?? [])
  const all = [endings, ...new Set(own)].join('|')
  const bare = new Set(paths.flatMap((path) => bareName.exec(path)?.[1] ?? []))
  const names = [`[\\w.-]{0,80}\\.(?:${all})`, ...bare].join('|')
  return new RegExp(`(?<![\\w./-])(?:\\./)?(?:[\\w-]+/){0,9}(?:${names})(?![\\w/-]|\\.\\w)`, 'gi')
}

/** "Makefile" and "LICENSE"; "the readme" is README.md. */
const bareName = /(?:^|\/)([A-Z][a-z]{2,8}file|[A-Z]{4,16})(?:\.md)?$/

const called = (paths: readonly string[], name: string) => fileCalled(paths, name) ?? fileCalled(paths, `${name}.md`)

/** Chinese has no blanks, so what only belongs to the sentence is cut out. */
function wordsOf(text: string): string[] {
  return folded(text)
    .replace(/请|請|把|将|將|给我|給我|帮我|幫我|一下|文件|吧|的|を|してください/g, ' ')
    .split(/[^\p{L}\d']+/u)
    .filter(Boolean)
}

type Test = (word: string) => boolean
const any =
  (...tests: Test[]): Test =>
  (word) =>
    tests.some((test) => test(word))

/** "Take main.css" chooses it. */
const deletes = (word: string) => (says(word, 'take') && !says(word, 'choose')) || deletesToo(word)
const deletesToo = isOf(
  `erase, losch, loschen, entfernen, quitar, borrar, eliminar, supprimer, enlever, retirer, togliere, rimuovere, cancellare, apagar, remover, tirar, excluir, 删了, 移除, 刪除, 刪掉, 削除`,
)
const sends = isOf(
  `send, give, share, download, attach, show, post, see, view, get, display, zeig, zeige, zeigen, schick, schicke, schicken, gib, geben, sende,
  senden, sehen, herunterladen, muestra, muestrame, ensename, manda, mandame, envia, enviame, dame, descarga, ver, montre, montrer, envoie, envoyer,
  donne, mostrami, mandami, dammi, mostre, envie, 看, 看看, 显示, 顯示, 发, 发送, 下载, 給, 给, 見せて`,
)
const prints = isOf('print, paste, copy, drucke, pega, imprime, colle, 打印')
const code = isOf(
  `code, codes, content, contents, source, text, plain, chat, inhalt, quelltext, quellcode, contenido, codigo, contenu, codice, conteudo, 代码, 代碼,
  内容, 內容`,
)
const writes = isOf(
  'write, create, make, add, generate, build, finish, schreib, schreibe, schreiben, erstelle, erstellen, escribe, crea, ecris, cree, scrivi, escreva, 写, 生成',
)
const asking = isOf(
  `you, me, us, i, want, need, to, like, let, have, and, now, just, only, also, then, hi, asked, ask, for, bitte, du, mir, uns, ich, jetzt, mal, nur, noch, und,
  te, vous, tu, moi, je, mi, 我, 想, 要`,
)
const articles = isOf(
  `the, a, an, my, our, file, files, of, whole, full, complete, entire, current, finished, called, named, again, once, more, der, die, das, den, dem, von, vom, datei,
  ganze, ganzen, el, la, los, las, archivo, fichero, de, del, le, les, du, fichier, il, lo, o, arquivo`,
)
const within = isOf(
  `in, inside, from, of, part, the, this, my, that, project, build, zip, app, there, already, file, aus, im, dem, diesem, projekt, der, en, el, del, la, proyecto, dans, le, du,
  projet, nel, progetto, no, do, projeto, 项目, 里`,
)
const again = isOf('now, again, too, for, me, jetzt, wieder, ahora, maintenant')
const behind = any(
  within,
  again,
  isOf('as, a, file, here, out, als, datei, hier, an, como, archivo, aqui, comme, fichier, ici, once, more, not, no'),
)
const exists = isOf(
  'does, do, is, are, there, exist, exists, we, you, have, got, gibt, es, existiert, eine, existe, hay, tenemos, existe-t-il, 有, 存在, 吗',
)

/** "Remove it from main.css" changes that file. */
function isDelete(before: readonly string[], after: readonly string[]): boolean {
  const isVerb = (word: string) => deletes(word) || (word.length > 3 && deletes(typoCanon100(word) ?? ''))
  const mayStand = before.every(any(isVerb, asking, articles)) && after.every(any(deletes, within, again))
  return mayStand && (before.some(isVerb) || after.some(deletes)) && !before.some(isOf('of, von, vom, de, del'))
}

const renames = isOf(
  `rename, renames, renaming, renamed, benenne, umbenennen, nenne, renombra, renombrar, renomme, renommer, rinomina, renomeie, 重命名, 改名, 重新命名`,
)
const newName =
  /^[\s"'“”„`*]*(?:to|into|as|in|zu|nach|a|como|en|à|para|(?:重命名|重新命名|改名)?[为為成])\s*["'“”„`]*(?<to>[\p{L}\d_.][\p{L}\d_./-]*[\p{L}\d_])["'“”`]*(?<rest>.*)$/isu

/** "Rename main.css to style.css", and nothing else in the same breath. */
function renameOf(message: string, name: string | undefined, paths: readonly string[]): FileAsk | null {
  if (!name) return null
  const at = message.indexOf(name)
  const { to, rest } = newName.exec(message.slice(at + name.length))?.groups ?? {}
  const [before, after] = [wordsOf(message.slice(0, at)), wordsOf(rest ?? '')]
  const isAsked = [...before, ...after].some(renames) || /重命名|重新命名|改名/.test(message)
  const isOnly = before.every(any(renames, asking, articles)) && after.every(any(renames, again, isOf('um')))
  if (!to || !isAsked || !isOnly) return null
  const want = name.replace(/^\.\//, '')
  const path = called(paths, want)
  return { type: 'rename', path, want, to: movedTo(path ?? want, to) }
}

/** "Delete main.css and app.js": each has to be there, since a question about several names would confuse. */
function deleteSeveral(message: string, names: readonly string[], paths: readonly string[]): FileAsk | null {
  const found = names.map((name) => called(paths, name))
  const [first, ...others] = found.filter((path) => path !== null)
  if (!first || new Set(found).size < names.length || others.length + 1 < names.length) return null
  if (/[?？]$/.test(message)) return null
  const parts: string[][] = []
  let rest = message
  for (const name of names) {
    const place = rest.indexOf(name)
    parts.push(wordsOf(rest.slice(0, place)))
    rest = rest.slice(place + name.length)
  }
  const [before = [], ...between] = parts
  const isList = between.flat().every(isOf('and, also, und, y, et, e, 和, 跟'))
  return isList && isDelete(before, wordsOf(rest)) ? { type: 'delete', path: first, want: names[0]!, others } : null
}

const asFile = /\bas (?:a )?file\b|\b(?:download|attach)\b|\bals datei\b|\bcomo archivo\b/

/** "Show me app.js" sends it, "show me the code of app.js" prints it. */
function kindOf(message: string, words: readonly string[]): 'file' | 'print' {
  const isPrint = printAskOf47(message) || words.some(any(prints, code))
  return isPrint && !asFile.test(message.toLowerCase()) ? 'print' : 'file'
}

const fileWords = isOf('file, files, datei, dateien, archivo, archivos, fichero, ficheros, fichier, fichiers, arquivos')
const lists = isOf(
  `what, which, list, show, many, give, see, names, welche, was, liste, zeig, zeige, viele, que, cuales, cuantos, lista, muestra, muestrame, quels, combien,
  montre, quais, quali`,
)
const listing = isOf(
  `what's, whats, how, all, is, are, there, does, do, it, have, has, we, i, contain, contains, made, created, written, wrote, did, name, names, gibt, es,
  sind, auf, alle, wie, hat, enthalt, ist, da, drin, hay, tiene, son, todos, contiene, y, il, a, t, sont, tous, contient, ha, tem`,
)
const inProject =
  /^(?:what's|whats|what is|what) (?:all )?(?:inside|in there|(?:in|inside) (?:this|the|my|it)(?: (?:project|build|zip|archive))?)$|^was (?:ist|steckt) (?:da |hier )?(?:alles )?(?:drin|drinnen|enthalten)$/
const inChinese =
  /^(?:这个|這個|项目|專案|里面?|裡面?|中|现在|一共|都|有)*(?:哪些|什么|什麼|多少个?|几个)文件[吗呢啊]?$|^列出(?:所有|全部)?的?文件$/
const missing = isOf('missing, remaining, fehlende, fehlenden, fehlt, falta, faltan, manquant, manquants, mancante')
const pronouns = isOf('it, that, this, over, es, sie, das, lo, la')

function withoutName(message: string, paths: readonly string[], isAtHand: boolean): FileAsk | null {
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
      words.every(any(fileWords, lists, listing, asking, articles, within)),
  )
  // "List my files" may mean those of a drive.
  const isOfOthers = /\bmy files\b/.test(said)
  if ((isInventory && !isOfOthers) || inProject.test(said) || inChinese.test(said.replace(/\s/g, ''))) {
    return ask('inventory')
  }
  const isMissing = words.some(missing) && words.some(fileWords) && words.some(writes)
  if (isMissing && words.every(any(missing, fileWords, writes, asking, articles, within, again))) return ask('missing')
  // "Send it" may mean a mail that waits for that.
  if (!isAtHand || paths.length !== 1) return null
  const isAsked =
    words.some(any(sends, prints)) && words.every(any(sends, prints, code, asking, articles, pronouns, behind))
  return isAsked ? ask(kindOf(message, words), paths[0]!) : null
}

/** One of the first list, and one of the second within so many characters of the same sentence. */
function near(first: string, second: string, most: number): RegExp {
  return new RegExp(`${anyOf(first).source}[^.\\n]{0,${most}}?${anyOf(second).source}`)
}

const strongPrint = [/\bno files?\b|\bnot in a file\b/, near('paste, copy', 'here', 40)]
const printPhrases = anyOf(
  `as plain, as a plain, plain code, plain codes, plain text, in chat, in the chat, content of, contents of, paste it, paste them,
  paste code, paste codes, paste the code, paste the codes`,
)
const showsCode = near('show, give, print, paste, copy', 'content, contents, code, codes', 30)
const changesFirst = /^(?:fix|change|update|modify|edit|add|remove|delete|replace|rewrite|convert)\b/

/** The text of a file is to stand in the chat, and not to come as a file. */
function printAskOf47(text: string): boolean {
  const said = text.toLowerCase()
  if (strongPrint.some((pattern) => pattern.test(said))) return true
  return !changesFirst.test(said) && (printPhrases.test(said) || showsCode.test(said))
}
