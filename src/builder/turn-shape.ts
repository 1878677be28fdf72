import { listed } from '#rules/phrases'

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
