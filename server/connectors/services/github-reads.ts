import type { githubReads as leg } from '#connectors/legs/github'
import { isRecord, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { type Api, at, inFolders, type Parameters, type Path, type Query, type Service } from '../service'
import { atMost, rowsOf } from '../values'

export function inRepo({ owner, repo }: Parameters, rest = ''): Path {
  return (at`/repos/${owner}/${repo}` + rest) as Path
}

export function inIssue(parameters: Parameters, rest = ''): Path {
  return inRepo(parameters, at`/issues/${parameters.number}` + rest)
}

export function inPull(parameters: Parameters, rest = ''): Path {
  return inRepo(parameters, at`/pulls/${parameters.number}` + rest)
}

export function toFile(parameters: Parameters): Path {
  return inRepo(parameters, at`/contents${inFolders(parameters.path)}`)
}

export async function read(api: Api, path: Path, query?: Query): Promise<unknown> {
  return tidy(await api.get(path, query))
}

/**
 * Half of what GitHub sends are addresses for programs, and with a private repository comes a token that opens it. What is
 * for people stays, with the one address to look at.
 */
export function tidy(answer: unknown): unknown {
  if (Array.isArray(answer)) return answer.map(tidy)
  if (!isRecord(answer)) return answer
  const useful = Object.entries(answer).filter(
    ([name, value]) =>
      value !== null &&
      (name === 'html_url' || !/(^|_)url$|^node_id$|^_links$|^gravatar_id$|^temp_clone_token$/.test(name)),
  )
  return Object.fromEntries(useful.map(([name, value]) => [name, tidy(value)]))
}

/** Whoever wants to know how many there are counts them. */
const usualPage = 50

/** Lists are shown by the names of what is in them. */
function withNames(list: unknown, nameOf: (row: Record<string, unknown>) => unknown): object[] {
  return rowsOf(list).map((row) => ({ ...row, name: row.name || nameOf(row) }))
}

function page({ state, q, sort, order, per_page, page }: Parameters): Query {
  return { state, q, sort, order, per_page: per_page || usualPage, page }
}

/** By its name alone it is one of the user's own, and some write "ann/lakes" for it. */
async function withOwner(api: Api, parameters: Parameters): Promise<Parameters> {
  const [, owner, repo] = /^([^/]+)\/([^/]+)$/.exec(textOf(parameters.repo)) ?? []
  if (owner) return { ...parameters, owner, repo }
  return parameters.owner ? parameters : { ...parameters, owner: recordOf(await api.get(at`/user`)).login }
}

const firstLine = (text: unknown) => String(text ?? '').split('\n')[0]

const largestPage = 100
const mostPages = 5

/** There each pull request is an issue as well: in a busy repository the latest ten may hold no other. */
async function issues(api: Api, asked: Parameters) {
  const parameters = await withOwner(api, asked)
  const { state } = parameters
  const size = atMost(parameters.per_page, usualPage)
  const end = size * atMost(parameters.page, 1)
  const found: object[] = []
  let isMore = false
  for (let page = 1; page <= mostPages && found.length < end; page += 1) {
    const query = { state, per_page: largestPage, page }
    const rows = rowsOf(await read(api, inRepo(parameters, at`/issues`), query))
    found.push(...rows.filter((issue) => !issue.pull_request))
    isMore = rows.length === largestPage
    if (!isMore) break
  }
  return {
    issues: found.slice(end - size, end),
    total_count: found.length,
    ...(isMore && { incomplete_results: true }),
  }
}

export const reading: Service<typeof leg>['ops'] = {
  getUser: (api) => read(api, at`/user`),
  listIssues: issues,
  listPulls: async (api, parameters) => ({
    pulls: await read(api, inRepo(await withOwner(api, parameters), at`/pulls`), page(parameters)),
  }),
  listComments: async (api, parameters) => ({
    data: withNames(
      await read(api, inIssue(parameters, at`/comments`), page(parameters)),
      (row) => recordOf(row.user).login,
    ),
  }),
  searchIssues: (api, parameters) => read(api, at`/search/issues`, page(parameters)),
  async listCommits(api, parameters) {
    const query = { ...page(parameters), path: parameters.path }
    const found = rowsOf(await read(api, inRepo(await withOwner(api, parameters), at`/commits`), query))
    return { commits: found.map((row) => ({ message: firstLine(recordOf(row.commit).message), ...row })) }
  },
  async getCommit(api, parameters) {
    const commit = recordOf(await read(api, inRepo(parameters, at`/commits${inFolders(parameters.ref)}`)))
    return { ...commit, files: withNames(commit.files, (file) => file.filename) }
  },
  listBranches: (api, parameters) => read(api, inRepo(parameters, at`/branches`), page(parameters)),
  listTags: (api, parameters) => read(api, inRepo(parameters, at`/tags`), page(parameters)),
  listReleases: async (api, parameters) =>
    withNames(await read(api, inRepo(parameters, at`/releases`), page(parameters)), (release) => release.tag_name),
  getLatestRelease: (api, parameters) => read(api, inRepo(parameters, at`/releases/latest`)),
  getReleaseByTag: (api, parameters) => read(api, inRepo(parameters, at`/releases/tags${inFolders(parameters.tag)}`)),
  listLabels: (api, parameters) => read(api, inRepo(parameters, at`/labels`), page(parameters)),
  getLabel: (api, parameters) => read(api, inRepo(parameters, at`/labels/${parameters.name}`)),
  listRepoIssueTypes: (api, parameters) => read(api, inRepo(parameters, at`/issue-types`)),
  searchRepositories: (api, parameters) => read(api, at`/search/repositories`, page(parameters)),
  async searchCode(api, parameters) {
    const found = recordOf(await read(api, at`/search/code`, page(parameters)))
    const items = rowsOf(found.items).map((item) => ({
      ...item,
      title: recordOf(item.repository).full_name,
      name: item.path,
    }))
    return { ...found, items }
  },
  async searchUsers(api, parameters) {
    const found = recordOf(await read(api, at`/search/users`, page(parameters)))
    return { ...found, items: withNames(found.items, ({ login }) => login) }
  },
  listUserTeams: (api, parameters) => read(api, at`/user/teams`, page(parameters)),
  listTeamMembers: async (api, parameters) => {
    const { org, team_slug } = parameters
    const members = await read(api, at`/orgs/${org}/teams/${team_slug}/members`, page(parameters))
    return withNames(members, ({ login }) => login)
  },
}
