/*
 * Reads from GitHub and shapes the answers for people. An operation builds its path with inRepo or
 * one of its relatives, read fetches and tidies the answer, and told then gives the entries of a
 * list a title, a name and a summary. The operations are collected in reading, which the github
 * service spreads into its own; that service also uses the path helpers, read, tidy and told for
 * its writing side. Operations that accept a repository by name alone go through withOwner first,
 * which may cost one more request.
 */
import type { githubReads as leg } from '#connectors/operations/github'
import { isRecord, recordOf } from '#rules/record'
import { oneLine, shorten, textOf } from '#rules/text'
import { type Api, at, inFolders, type Parameters, type Path, type Query, type Service } from '../service'
import { atMost, rowsOf } from '../values'

/**
 * The rest is joined on as it stands, so callers build it with at. Joining gives a plain string,
 * hence the cast back to Path.
 */
export function inRepo({ owner, repo }: Parameters, rest = ''): Path {
  return (at`/repos/${owner}/${repo}` + rest) as Path
}

export function inIssue(parameters: Parameters, rest = ''): Path {
  return inRepo(parameters, at`/issues/${parameters.number}` + rest)
}

export function inPull(parameters: Parameters, rest = ''): Path {
  return inRepo(parameters, at`/pulls/${parameters.number}` + rest)
}

/**
 * inFolders brings the leading slash itself: "docs" ends as /contents/docs, so none is written
 * before it.
 */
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
  // Lists keep their length and order; only fields of records are dropped.
  if (Array.isArray(answer)) return answer.map(tidy)
  if (!isRecord(answer)) return answer
  // Fields that are null go as well, so readers of a tidied answer find them absent. The pattern
  // catches url and avatar_url, but not a name like curl, because an underscore or the start must
  // come before url.
  const useful = Object.entries(answer).filter(
    ([name, value]) =>
      value !== null &&
      (name === 'html_url' || !/(^|_)url$|^node_id$|^_links$|^gravatar_id$|^temp_clone_token$/.test(name)),
  )
  return Object.fromEntries(useful.map(([name, value]) => [name, tidy(value)]))
}

/** Whoever wants to know how many there are counts them. */
const usualPage = 50

type Row = Record<string, unknown>

/**
 * What people read of each entry, in this order. "lakes" alone tells nobody whose it is, and one is opened by the names
 * that stand here.
 */
interface Shown {
  title: unknown
  name?: unknown
  summary?: unknown
}

/**
 * The three shown fields are laid over the row and win over its own: the repository ann/lakes with
 * the name "lakes" leaves with the title "ann/lakes", the name "Maps of lakes" and the summary
 * "120 stars". Its other fields stay.
 */
export function told(list: unknown, shown: (row: Row) => Shown): object[] {
  return rowsOf(list).map((row) => {
    const { title, name = '', summary = '' } = shown(row)
    // The title is left out of the shortening, because an entry is opened by it and a cut name
    // would find nothing.
    const [about, more] = [name, summary].map((text) => shorten(oneLine(textOf(text)), longestShown))
    return { ...row, title, name: about, summary: more }
  })
}

const longestShown = 120
/**
 * The first ten characters of an ISO time are its date: 2026-12-01T08:00:00Z gives 2026-12-01. A
 * draft has no such time and gives an empty text, which release filters out.
 */
const dayOf = (time: unknown) => textOf(time).slice(0, 10)
/**
 * Without a color the summary stays empty instead of showing a lone "#", and a color that already
 * has one does not get a second.
 */
const described = ({ name, description, color }: Row): Shown => ({
  title: name,
  name: description,
  summary: color && `#${textOf(color).replace('#', '')}`,
})
const person = ({ login, type, html_url: page }: Row): Shown => ({ title: login, name: type, summary: page })
/**
 * Compared with undefined, not tested for truth, so that a repository nobody has starred still
 * says "0 stars".
 */
const repository = ({ full_name, description, stargazers_count: stars }: Row): Shown => ({
  title: full_name,
  name: description,
  summary: stars === undefined ? '' : `${stars} stars`,
})

/**
 * A name equal to the tag is blanked, or v1 would be shown as "v1 — v1".
 */
function release({ tag_name: tag, name, published_at, draft, prerelease }: Row): Shown {
  const state = [dayOf(published_at), draft && '[draft]', prerelease && '[pre-release]']
  return { title: tag, name: name === tag ? '' : name, summary: state.filter(Boolean).join(' ') }
}

/** Its members are asked for by both names. */
function team({ name, slug, organization, description }: Row): Shown {
  const { login } = recordOf(organization)
  return { title: name, name: `org ${login}, team_slug ${slug}`, summary: description }
}

/** A release with what its makers say of it. */
function wholeRelease(found: unknown): string {
  // Gives text, not a record: the same heading as in a list, then an empty line and the notes.
  // Missing parts leave no dash behind.
  const { title, name, summary } = release(recordOf(found))
  return [[title, name, summary].filter(Boolean).join(' — '), recordOf(found).body].filter(Boolean).join('\n\n')
}

/** A search has found more than it sends. */
function searched(found: unknown, shown: (row: Row) => Shown): object {
  // What stands beside the items, such as total_count, is carried over, so the reader can see that
  // the page is not the whole.
  const { items, ...rest } = recordOf(found)
  return { ...rest, data: told(items, shown) }
}

/**
 * One query serves many lists, and what an operation does not know stays undefined. A per_page of
 * 0 counts as missing and gives 50.
 */
function page({ state, q, sort, order, per_page, page }: Parameters): Query {
  return { state, q, sort, order, per_page: per_page || usualPage, page }
}

/** By its name alone it is one of the user's own, and some write "ann/lakes" for it. */
async function withOwner(api: Api, parameters: Parameters): Promise<Parameters> {
  // "ann/lakes" gives the owner "ann" and the repo "lakes". A plain name, or one with two slashes,
  // does not match and leaves both undefined.
  const [, owner, repo] = /^([^/]+)\/([^/]+)$/.exec(textOf(parameters.repo)) ?? []
  // An owner written into the name wins over the owner parameter. The account is asked for its
  // login only if neither names one.
  if (owner) return { ...parameters, owner, repo }
  return parameters.owner ? parameters : { ...parameters, owner: recordOf(await api.get(at`/user`)).login }
}

const firstLine = (text: unknown) => String(text ?? '').split('\n')[0]

const largestPage = 100
/**
 * Together with the page size this bounds one call to five requests and 500 entries, pull requests
 * included.
 */
const mostPages = 5

/** There each pull request is an issue as well: in a busy repository the latest ten may hold no other. */
async function issues(api: Api, asked: Parameters) {
  const parameters = await withOwner(api, asked)
  const { state } = parameters
  // Pages are counted in issues here, not in GitHub's entries. With a size of 10 and page 2, end
  // is 20: reading goes on until 20 issues are found or the pages run out, and slice(10, 20) gives
  // the second ten.
  const size = atMost(parameters.per_page, usualPage)
  const end = size * atMost(parameters.page, 1)
  const found: object[] = []
  let isMore = false
  for (let page = 1; page <= mostPages && found.length < end; page += 1) {
    const query = { state, per_page: largestPage, page }
    const rows = rowsOf(await read(api, inRepo(parameters, at`/issues`), query))
    // The mark of a pull request is an object, and tidy leaves it an object even when it takes
    // fields out, so the test still holds after read.
    found.push(...rows.filter((issue) => !issue.pull_request))
    // Measured before the filter: a full page of 100 means that more may follow, however few
    // issues were in it.
    isMore = rows.length === largestPage
    if (!isMore) break
  }
  // The total counts what was gathered. It is the real number only if the last page was short;
  // otherwise incomplete_results goes along to say so.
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
    data: rowsOf(await read(api, inIssue(parameters, at`/comments`), page(parameters))).map((row) => ({
      ...row,
      name: recordOf(row.user).login,
    })),
  }),
  searchIssues: (api, parameters) => read(api, at`/search/issues`, page(parameters)),
  async listCommits(api, parameters) {
    const query = { ...page(parameters), path: parameters.path }
    const found = rowsOf(await read(api, inRepo(await withOwner(api, parameters), at`/commits`), query))
    // The first line of the commit message is lifted to the top of the entry, where a list can
    // show it. The full one stays under commit.
    return { commits: found.map((row) => ({ message: firstLine(recordOf(row.commit).message), ...row })) }
  },
  getCommit: (api, parameters) => read(api, inRepo(parameters, at`/commits${inFolders(parameters.ref)}`)),
  listBranches: (api, parameters) => read(api, inRepo(parameters, at`/branches`), page(parameters)),
  // A tag shows the first seven characters of its commit's hash, "abcdef1234" as "abcdef1"; the
  // whole hash stays in the row.
  listTags: async (api, parameters) =>
    told(await read(api, inRepo(parameters, at`/tags`), page(parameters)), ({ name, commit }) => ({
      title: name,
      name: textOf(recordOf(commit).sha).slice(0, 7),
    })),
  listReleases: async (api, parameters) =>
    told(await read(api, inRepo(parameters, at`/releases`), page(parameters)), release),
  getLatestRelease: async (api, parameters) => wholeRelease(await read(api, inRepo(parameters, at`/releases/latest`))),
  getReleaseByTag: async (api, parameters) =>
    wholeRelease(await read(api, inRepo(parameters, at`/releases/tags${inFolders(parameters.tag)}`))),
  listLabels: async (api, parameters) =>
    told(await read(api, inRepo(parameters, at`/labels`), page(parameters)), described),
  getLabel: (api, parameters) => read(api, inRepo(parameters, at`/labels/${parameters.name}`)),
  listRepoIssueTypes: async (api, parameters) => told(await read(api, inRepo(parameters, at`/issue-types`)), described),
  searchRepositories: async (api, parameters) =>
    searched(await read(api, at`/search/repositories`, page(parameters)), repository),
  // The repository field is renamed to place because a helper above already has that name.
  searchCode: async (api, parameters) =>
    searched(await read(api, at`/search/code`, page(parameters)), ({ repository: place, path }) => ({
      title: recordOf(place).full_name,
      name: path,
    })),
  searchUsers: async (api, parameters) => searched(await read(api, at`/search/users`, page(parameters)), person),
  listUserTeams: async (api, parameters) => told(await read(api, at`/user/teams`, page(parameters)), team),
  listTeamMembers: async (api, parameters) => {
    const { org, team_slug } = parameters
    const members = await read(api, at`/orgs/${org}/teams/${team_slug}/members`, page(parameters))
    return told(members, ({ login, type }) => ({ title: login, name: type }))
  },
  getCodespace: (api, { name }) => read(api, at`/user/codespaces/${name}`),
}
