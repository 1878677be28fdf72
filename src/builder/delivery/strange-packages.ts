import { programsOf, readPackage } from '#builder/check/programs'
import type { BuildJob } from '#builder/job/job-record'
import { holdsOthersWords, surelyOwn } from '#chats/others-words'
import type { Chat } from '#core/records'
import { isKnownPackage } from '#rules/builds/known-packages'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'

/**
 * What is installed runs at once, with all that its user may do. So whoever is about to type that hears of each package that few people
 * know and that a pasted text, a file or a page may have brought up.
 */
export function strangePackages(chat: Chat, job: BuildJob): string[] {
  const programs = programsOf(job)
  if (programs.length === 0 || !holdsOthersWords(chat)) return []
  const files = Object.entries(job.files ?? {})
  const typed = programs.flatMap(({ language, install }) =>
    language === 'Python' ? typedIn(install, 'pip').filter(isStrangeLine) : typedIn(install, 'npm').filter(isStrange),
  )
  const listed = files.flatMap(([path, text]) => {
    const name = path.split('/').at(-1)!
    if (name === 'package.json') return inPackage(text)
    if (/^requirements.*\.txt$/i.test(name)) return text.split('\n').map(withoutNote).filter(isStrangeLine)
    return /^\.?(?:npmrc|yarnrc|pip\.conf|package-lock\.json|yarn\.lock)$/i.test(name) ? sourcesIn(text) : []
  })
  const said = chat.messages.map((message) => (message.role === 'user' ? surelyOwn(message) : '')).join('\n')
  const isNamed = (name: string) => said.toLowerCase().includes(name.toLowerCase())
  return [...new Set([...typed, ...listed])].filter((name) => !isNamed(name)).map((name) => cut(name, 100))
}

const typedIn = (install: string, tool: string): string[] =>
  (install.split(`${tool} install `)[1] ?? '').split(' ').filter((word) => /^[@\w]/.test(word) && !/\.txt$/.test(word))

const isStrange = (name: string) => !isKnownPackage(name, 'node')

/** Under a name that everybody knows, a package may come from anywhere. */
function inPackage(text: string): string[] {
  const about = readPackage(text) ?? {}
  const lists = ['dependencies', 'devDependencies', 'optionalDependencies', 'peerDependencies', 'overrides']
  return lists
    .flatMap((list) => Object.entries(recordOf(about[list])))
    .flatMap(([name, version]) => {
      if (/[:/]/.test(textOf(version))) return `${name} (${textOf(version)})`
      return isStrange(name) ? name : []
    })
}

const withoutNote = (line: string) => line.replace(/(?:^|\s)#.*$/, '').trim()

function isStrangeLine(line: string): boolean {
  const [name = ''] = /^[\w.-]+(?=\s*(?:\[[\w\s,.-]*\])?\s*(?:$|[=<>~!;]))/.exec(line) ?? []
  return line !== '' && !/^-r\s/.test(line) && !isKnownPackage(name, 'python')
}

/** Where such a list has all packages come from, other than usual. */
function sourcesIn(text: string): string[] {
  const places = text.matchAll(/\b(?:registry|index-url|find-links|resolved)\b["\s:=]*(https?:\/\/[^\s"']+)/gi)
  const hosts = Array.from(places, ([, url = '']) => (URL.canParse(url) ? new URL(url).hostname : url))
  return hosts.filter(
    (host) => !/^(?:registry\.(?:npmjs\.org|yarnpkg\.com)|(?:files\.)?py(?:pi|thonhosted)\.org)$/.test(host),
  )
}
