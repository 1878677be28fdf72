/*
 * Looks up news, encyclopedia articles, GitHub pages and song texts, and returns each as text,
 * mostly with numbered sources. News and articles first try a collection the server may have, then
 * fall back on a web search or on Wikipedia's own search and page. GitHub is asked for either a
 * user or a project with its README, and lyrics come from up to two providers. Readers return null
 * for a reply without usable content, which leaves room for the next way.
 */
import { listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { projectName } from '#tools/live/prices-asked'
import type { ToolAnswer, ToolRun } from '#tools/look-ups'
import { askSource, firstAnswer, outside, type Source } from '#tools/outside/sources'
import { fetchPageText } from '#tools/search/read-page'
import { wikiSearch } from '#tools/search/web'
import { toolWebSearch } from '#tools/search/web-tool'

/** Without a collection of news the web is searched for them. */
export async function news(category: string, run: ToolRun): Promise<ToolAnswer> {
  const topic = category || 'trending'
  const service: Source<ToolAnswer> = {
    name: 'ostrel',
    ask: outside('ostrel', `/news/${encodeURIComponent(topic)}`),
    tries: 3,
    read: (said) => {
      const articles = listOf(recordOf(said).articles).slice(0, 8).map(recordOf)
      // An empty list must not count as an answer, or the web search at the end would never get
      // its turn.
      if (articles.length === 0) return null
      const entries = articles.map(({ title, description, link, url }, at) => {
        return [`${at + 1}. ${textOf(title)}`, textOf(description), textOf(link || url)].join('\n')
      })
      // Numbered by the same index as the entries above, so that source 3 is the article shown as
      // 3.
      const sources = articles.map(({ title, link, url }, at) => ({
        n: at + 1,
        title: textOf(title),
        url: textOf(link || url),
      }))
      return { text: entries.join('\n\n'), sources }
    },
  }
  const { found, attempts } = await firstAnswer([service], run.signal)
  // “trending” makes a poor search, so it becomes “latest news”; “sport” becomes “sport news”.
  return found ? { ...found, attempts } : toolWebSearch(`${topic === 'trending' ? 'latest' : topic} news`, run)
}

/** The article itself, or what else there is of that name. */
export async function wiki(query: string, signal?: AbortSignal): Promise<ToolAnswer> {
  const { found } = await firstAnswer([articleInCollection(query)], signal)
  if (found) return found
  const results = await wikiSearch(query, signal)
  const [first] = results
  if (!first) return { text: '', status: 'empty' }
  const page = await fetchPageText(first.url, { signal })
  const sources = (page.length > 200 ? [first] : results).map(({ url, title }, at) => ({ n: at + 1, url, title }))
  // A page of 200 characters or fewer is not taken for an article. The search hits with their
  // snippets are then listed instead, and the sources above follow the same choice.
  if (page.length > 200) return { text: `1. ${first.title}\n${cut(page, 2500)}`, sources }
  const entries = results.slice(0, 5).map(({ title, snippet, url }, at) => `${at + 1}. ${title}: ${snippet} ${url}`)
  return { text: entries.join('\n\n'), sources }
}

/** Whoever runs the server may have named a collection that knows the encyclopedia. */
const articleInCollection = (query: string): Source<ToolAnswer> => ({
  name: 'ostrel',
  ask: outside('ostrel', '/search/wikipedia', { query: { q: query } }),
  // The encyclopedia itself still has to be asked in time.
  ms: 9000,
  read: (said) => {
    const answer = recordOf(recordOf(said).result ?? said)
    const [title, summary] = [textOf(answer.title), textOf(answer.summary || answer.extract)]
    if (summary) return { text: [title, cut(summary, 2500)].filter(Boolean).join('\n') }
    const hits = listOf(answer.results ?? answer.items)
      .slice(0, 5)
      .map(recordOf)
      .map((hit) => ({
        title: textOf(hit.title),
        about: textOf(hit.snippet || hit.description),
        url: textOf(hit.url || hit.link),
      }))
    if (hits.length === 0) return null
    const text = hits.map(({ title, about, url }, at) => `${at + 1}. ${title}: ${about} ${url}`).join('\n\n')
    // Hits without an address are left out, but the others keep their numbers: if the second of
    // three has none, the sources are 1 and 3, as in the text.
    return { text, sources: hits.flatMap(({ title, url }, at) => (url ? [{ n: at + 1, url, title }] : [])) }
  },
})

const githubDown = 'Could not load GitHub data.'
const githubUsedUp = 'GitHub answers no more questions for now: its hourly allowance is used up.'

/**
 * The project name has to end in a letter, digit or underscore, so the full stop of a sentence
 * ending in “github.com/ann/lake.” is not taken along.
 */
const onGithub = /github\.com\/([a-z\d][\w-]*)(?:\/([\w.-]*\w))?/i

export async function github(input: string, signal?: AbortSignal): Promise<ToolAnswer> {
  const [, user = input.trim().split(/\s+/).at(-1)!.replace(/^@/, ''), named] =
    onGithub.exec(input) ?? projectName.exec(input) ?? []
  // These words are pages of GitHub and not projects, so the link is then read as one to the user.
  const repo = /^(?:issues|pulls|actions)$/i.test(named ?? '') ? undefined : named
  const misses: string[] = []
  const ask = async <Found>(path: string, read: (said: unknown) => Found, as?: 'text'): Promise<Found | null> => {
    // The raw form brings the README as plain text; the other asks for JSON.
    const accept = `application/vnd.github${as ? '.raw' : '+json'}`
    const answer = await askSource(
      { name: 'GitHub', ask: outside('github', path, { accept }) ?? nobody, read, as },
      signal,
    )
    if ('found' in answer) return answer.found
    misses.push(answer.miss.status === 403 ? 'used up' : answer.miss.why)
    return null
  }
  const owner = encodeURIComponent(user)
  const path = `/repos/${owner}/${encodeURIComponent(repo ?? '')}`
  // Either the profile is asked for, or the project and its README together. A failed request
  // gives null and notes its reason in `misses`, so a project without a README is still shown.
  const [profile, project, readme] = await Promise.all([
    repo ? null : ask(`/users/${owner}`, recordOf),
    repo ? ask(path, recordOf) : null,
    repo ? ask(`${path}/readme`, textOf, 'text') : null,
  ])
  const url = textOf((project ?? profile)?.html_url) || `https://github.com/${user}`
  const blocks = [profile && profileText(profile, user, url), project && projectText(project, url)]
  if (readme && project) blocks.push(`README (excerpt):\n${cut(readme, 4000)}`)
  const text = blocks.filter(Boolean).join('\n\n')
  // Reached only if neither profile nor project came. A single 403 among the misses is enough to
  // speak of the used-up allowance rather than of a general failure.
  if (!text) return { text: misses.includes('used up') ? githubUsedUp : githubDown, status: 'unavailable' }
  return { text: `1. ${text}`, sources: [{ n: 1, url, title: `GitHub: ${repo ? `${user}/${repo}` : user}` }] }
}

const nobody = () => Promise.reject(new Error('GitHub is switched off.'))

function profileText(
  { login, name, bio, public_repos: repos, followers }: Record<string, unknown>,
  user: string,
  url: string,
) {
  const lines = [`GitHub user: ${textOf(login) || user}`, `Name: ${textOf(name)}`, `Bio: ${textOf(bio)}`]
  return [...lines, `Repos: ${textOf(repos)}`, `Followers: ${textOf(followers)}`, `Profile: ${url}`].join('\n')
}

function projectText(project: Record<string, unknown>, url: string): string {
  // `at` is the time of the last push here, not a position in a list as elsewhere.
  const {
    full_name: called,
    description,
    stargazers_count: stars,
    forks_count: forks,
    language,
    pushed_at: at,
  } = project
  return [
    `Repo: ${textOf(called)}`,
    textOf(description),
    `Stars: ${textOf(stars)} · Forks: ${textOf(forks)} · Language: ${textOf(language)}`,
    at && `Last change: ${textOf(at)}`,
    `URL: ${url}`,
  ]
    .filter(Boolean)
    .join('\n')
}

const songs = (text: unknown): ToolAnswer | null => {
  const words = typeof text === 'string' ? text.trim() : ''
  // Thirty characters or fewer are more likely a notice than a song, and null leaves it to the
  // other provider.
  return words.length > 30 ? { text: cut(words, 4000) } : null
}

export async function lyrics(title: string, artist: string, signal?: AbortSignal): Promise<ToolAnswer> {
  const { found } = await firstAnswer<ToolAnswer>(
    [
      {
        name: 'ostrel',
        ask: outside('ostrel', '/lyrics', { query: { t: title, a: artist } }),
        ms: 15_000,
        read: (said) => {
          const { result, lyrics: own, data } = recordOf(said)
          // The words may lie in `result`, at the top or in `data`, or `result` may be the text
          // itself. That comes last, because songs() refuses whatever is not a string.
          return songs(recordOf(result).lyrics ?? own ?? recordOf(data).lyrics ?? result)
        },
      },
      {
        name: 'lyrics',
        ask: artist ? outside('lyrics', `/v1/${encodeURIComponent(artist)}/${encodeURIComponent(title)}`) : null,
        // Without an artist this provider is not asked, since its path needs both names.
        read: (said) => songs(recordOf(said).lyrics),
      },
    ],
    signal,
  )
  const by = artist && ` by ${artist}`
  const none = `Lyrics providers could not find "${title}"${by}. Check the title and artist spelling, or try another song.`
  return found ?? { text: none, status: 'empty' }
}
