import { anyOf, listed } from '#rules/phrases'

const buildVerbs = listed('build, bulid, biuld, buid, bild, create, creat, crate, make, mak, develop, code, write')
const software = listed(
  'app, application, website, site, webpage, bot, tool, game, program, system, platform, dashboard, clone, todo',
)

/** The words order a build: one of its verbs and a kind of software, and no question about how it is done. */
export function buildVerb20(text: string): boolean {
  if (/^\s*(?:how|why|when|where)(?!\w)/i.test(text)) return false
  const words = new Set(text.toLowerCase().split(/[^a-z]+/))
  return buildVerbs.some((verb) => words.has(verb)) && software.some((noun) => words.has(noun))
}

const writingVerbs = 'write, compose, draft, create, tell me, give me, make me, generate, produce'
const writingNouns = `story, stories, poem, poems, poetry, essay, essays, letter, letters, email, emails, speech, speeches, article, articles,
  blog post, dialogue, song, lyrics, joke, jokes, riddle, fable, tale, novel, novella, screenplay, monologue, haiku, limerick,
  thriller, mystery, comedy, drama, romance, narrative, fiction`
const storyKinds = 'short story, science-fiction story, sci-fi story, bedtime story, love story, horror story'
const softwareVerbs = 'build, create, make, develop, code, generate, write, design, program'
const softwareNouns = `app, application, website, web app, web page, landing page, dashboard, api, backend, frontend, front-end, back-end,
  database, bot, game, extension, plugin, server, codebase, project, script`
const technologies = `react, node.js, nodejs, express, javascript, typescript, html, css, mysql, mongodb, php, django, flask, next.js,
  nextjs, vue, angular`

/** One of the first list, and one of the second within so many characters of the same sentence. */
function near(first: string, second: string, most: number): RegExp {
  return new RegExp(`${anyOf(first).source}[^.\\n]{0,${most}}?${anyOf(second).source}`)
}

const asksForWriting = near(writingVerbs, writingNouns, 60)
const isStory = anyOf(storyKinds)
const hasTopic = anyOf('about, on, for')
const writing = anyOf(writingNouns)
const namesSoftware = anyOf(softwareNouns)
const asksForSoftware = near(softwareVerbs, `${softwareNouns}, ${technologies}`, 40)
const isSoftware = anyOf('web app, mobile app, landing page')

const spaced = (text: string) => ` ${text.toLowerCase().replace(/\s+/g, ' ')} `

/** A piece of writing is asked for. */
export function contentDeliverable87(text: string): boolean {
  const said = spaced(text)
  return asksForWriting.test(said) || (isStory.test(said) && hasTopic.test(said))
}

/** "A poem about my app": software is what it is about. */
export function storyContentRequest87(text: string): boolean {
  if (!contentDeliverable87(text)) return false
  const said = spaced(text)
  return namesSoftware.test(said.slice(writing.exec(said)?.index ?? 0))
}

/** Software is to come of it. */
export function softwareEvidence87(text: string): boolean {
  const said = spaced(text)
  return !storyContentRequest87(text) && (asksForSoftware.test(said) || isSoftware.test(said))
}

const noCommand = new Set('js json md html css txt com net org io fr co uk ai app dev me my id zip www'.split(' '))

/** The commands that a description names with a dot before them, as bots have them: ".help". */
export function specCommandsOf(spec: string): string[] {
  const names = Array.from(spec.matchAll(/\.([a-z][a-z\d]{1,30})\b/gi), ([, name]) => name!.toLowerCase())
  return [...new Set(names)].filter((name) => !noCommand.has(name) && !/^v\d+$/.test(name)).slice(0, 24)
}

const oneFile = String.raw`(?<file>[\w./-]{0,120}\.(?:json|html|txt|mjs|css|js|ts|py|md|sh))(?![\w-])`
const makes = '(?:create|make|write|build|generate|code)'
/** Within so many characters, these words ask for the one file that they name. */
const oneFileAsks: readonly (readonly [most: number, pattern: RegExp])[] = [
  [Number.POSITIVE_INFINITY, new RegExp(String.raw`\b(?:just|only) (?:(?:an?|the) )?${oneFile}`, 'i')],
  [400, new RegExp(String.raw`(?<![\w./-])${oneFile} (?:an? )?version\b`, 'i')],
  [200, new RegExp(String.raw`\b${makes}\b[^.\n]{0,40}?(?<![\w./-])${oneFile} file\b`, 'i')],
  [200, new RegExp(String.raw`^\s*(?:create|make|write|build) (?:an? )?${oneFile}[\s.!]*$`, 'i')],
]
const namesFile = new RegExp(String.raw`(?<![\w./-])${oneFile}`, 'gi')

/** The file that a text asks for by name, where it wants that one and no project around it. */
export function singleFileAskOf(text: string): string | null {
  const clean = (path: string) => path.replace(/^\.\//, '')
  for (const [most, pattern] of oneFileAsks) {
    const file = text.length <= most && pattern.exec(text)?.groups?.file
    if (file) return clean(file)
  }
  if (text.length > 400 || !new RegExp(String.raw`^\s*${makes}\b`, 'i').test(text)) return null
  const named = new Set(Array.from(text.matchAll(namesFile), ([file]) => clean(file).toLowerCase()))
  return named.size === 1 ? [...named][0]! : null
}

const strongPrint = [/\bno files?\b|\bnot in a file\b/, near('paste, copy', 'here', 40)]
const printPhrases = anyOf(
  `as plain, as a plain, plain code, plain codes, plain text, in chat, in the chat, content of, contents of, paste it, paste them,
  paste code, paste codes, paste the code, paste the codes`,
)
const showsCode = near('show, give, print, paste, copy', 'content, contents, code, codes', 30)
const changesFirst = /^(?:fix|change|update|modify|edit|add|remove|delete|replace|rewrite|convert)\b/

/** The text of a file is to stand in the chat, and not to come as a file. */
export function printAskOf47(text: string): boolean {
  const said = text.toLowerCase()
  if (strongPrint.some((pattern) => pattern.test(said))) return true
  return !changesFirst.test(said) && (printPhrases.test(said) || showsCode.test(said))
}
