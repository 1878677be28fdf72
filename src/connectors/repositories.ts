export interface Repository {
  owner: string
  repo: string
}

/** "Issues/PRs", "24/7" and "and/or" are none. */
const noName = /^(?:\d+|and|or|my|issues?|bugs?|tickets?|tasks?|requests?|pulls?|prs?)$/i
const named = /(?:(?<![\w./])|(?<=github\.com\/))([\w-]+)\/([\w.-]*\w)/gi

/** Those on GitHub that a text names, by "ann/lakes" or by a link. */
export function repositoriesIn(text: string): Repository[] {
  return Array.from(text.matchAll(named)).flatMap(([, owner = '', repo = '']) =>
    noName.test(owner) || noName.test(repo) ? [] : { owner, repo: repo.replace(/\.git$/, '') },
  )
}
