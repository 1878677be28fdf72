/*
 * Describes the changes that can be made on GitHub: for each operation its name, its proof and the
 * sentence said once it is done. `prepare` puts the values into the form the rest relies on, with
 * plain numbers, a state of "open" or "closed", and separate `owner` and `repo`. It writes them
 * into the same `values` object that `target`, `place` and the `done` sentences read later, so it
 * has to run before them. If it returns a text, looking up the repository has failed and the text
 * tells why.
 */
import type { Chat } from '#core/records'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { writeErrorLine127 } from '#vault/writes/lines'
import type { Changes, Write, WriteRow } from '#vault/writes/row'

/**
 * Expects `owner` and `repo` to be filled in already. A missing one would be spelled out as
 * "undefined".
 */
const repoOf = ({ values }: Write) => `${values.owner}/${values.repo}`
/**
 * For things that get their number on being created: the number comes from the answer, the title
 * from what was sent. Without a number in the answer the sentence is empty.
 */
const numbered =
  (what: string) =>
  (write: Write): string =>
    write.answer.number
      ? `Done — ${what} #${write.answer.number} "${write.values.title}" is open in ${repoOf(write)}.`
      : ''
/**
 * The number comes from the values here, since the item existed before. `state` is compared with
 * the exact words that `prepare` leaves: "closed" gives "closed", "open" gives "open again", and
 * an edit without either gives "changed".
 */
const changed =
  (what: string) =>
  (write: Write): string => {
    const { number, state } = write.values
    const how = state === 'closed' ? 'closed' : state === 'open' ? 'open again' : 'changed'
    return `Done — ${what} #${number} is ${how} in ${repoOf(write)}.`
  }
/**
 * Operations on issues may carry `issue_number` where others carry `number`, so either one serves.
 */
const on = (what: string) => (write: Write) =>
  `Done — ${what} ${repoOf(write)} #${write.values.number ?? write.values.issue_number}.`
const stillThere = { kind: 'match', op: 'getPull', field: 'number', value: 'number' } as const

const rows: Record<string, WriteRow> = {
  createIssue: {
    name: 'Create an issue',
    proof: { kind: 'match', op: 'getIssue', field: 'title', value: 'title' },
    lookFor: { op: 'listIssues', field: 'title', value: 'title' },
    done: numbered('issue'),
  },
  updateIssue: {
    name: 'Change an issue',
    proof: { kind: 'changed', op: 'getIssue', fields: ['title', 'state', 'body'] },
    done: changed('issue'),
  },
  addComment: {
    name: 'Add a comment',
    proof: { kind: 'increased', op: 'getIssue', field: 'comments' },
    done: on('the comment stands on'),
  },
  addSubIssue: {
    name: 'Add a sub-issue',
    proof: { kind: 'increased', op: 'getIssue', field: 'sub_issues_total' },
    done: on('it is a sub-issue of'),
  },
  openPR: {
    name: 'Open a pull request',
    proof: { kind: 'match', op: 'getPull', field: 'title', value: 'title' },
    lookFor: { op: 'listPulls', field: 'title', value: 'title' },
    done: numbered('pull request'),
  },
  editPR: {
    name: 'Change a pull request',
    proof: { kind: 'changed', op: 'getPull', fields: ['title', 'state'] },
    done: changed('pull request'),
  },
  mergePR: {
    name: 'Merge a pull request',
    proof: { kind: 'match', op: 'getPull', field: 'state', equals: 'closed' },
    done: (write) => `Done — pull request #${write.values.number} is merged in ${repoOf(write)}.`,
  },
  updatePRBranch: {
    name: 'Bring a pull request up to date',
    proof: stillThere,
    done: on('the branch is up to date for'),
  },
  reviewPR: { name: 'Review a pull request', proof: stillThere, done: on('the review stands on') },
  addLineComment: { name: 'Comment on a line', proof: stillThere, done: on('the comment stands on') },
  requestCopilotReview: {
    name: 'Ask Copilot for a review',
    proof: {
      kind: 'contains',
      op: 'getPull',
      field: 'requested_reviewers',
      entry: 'copilot-pull-request-reviewer[bot]',
    },
    done: on('Copilot reviews'),
  },
  assignCopilot: {
    name: 'Give an issue to Copilot',
    proof: { kind: 'contains', op: 'getIssue', field: 'assignees', entry: 'copilot-swe-agent[bot]' },
    done: on('Copilot works on'),
  },
  createBranch: {
    name: 'Create a branch',
    proof: { kind: 'result', field: 'verified' },
    done: (write) => `Done — the branch ${write.values.branch} is there in ${repoOf(write)}.`,
  },
  saveFile: {
    name: 'Save a file',
    proof: { kind: 'match', op: 'getFile', field: 'sha', value: 'content.sha' },
    done: (write) => `Done — ${write.values.path} is saved in ${repoOf(write)}.`,
  },
  pushFiles: {
    name: 'Push files',
    proof: { kind: 'result', field: 'verified' },
    done: (write) => `Done — the files are in ${repoOf(write)}.`,
  },
  deleteFile: {
    name: 'Delete a file',
    proof: { kind: 'gone', op: 'getFile' },
    warning: 'This deletes the file from the branch — only the git history keeps it.',
    done: (write) => `Done — ${write.values.path} is deleted from ${repoOf(write)}.`,
  },
  createRepo: {
    name: 'Create a repository',
    proof: { kind: 'match', op: 'getRepo', field: 'name', value: 'name' },
    // Prefers the full name from the answer, which includes the owner, and falls back on the bare
    // name that was asked for.
    done: ({ answer, values }) => `Done — repository ${answer.full_name ?? values.name} is created.`,
  },
  forkRepo: {
    name: 'Fork a repository',
    proof: { kind: 'match', op: 'getRepo', field: 'full_name', value: 'full_name' },
    done: ({ answer }) => `Done — forked to ${answer.full_name}.`,
  },
}

const name = '[\\w.-]+'
const written = new RegExp(`^(?:https?://github\\.com/)?(${name})/(${name}?)(?:\\.git)?(?:[/?#].*)?$`, 'i')

/** "ann/lakes", or a link to something in it. A bare name never becomes a repository by guessing. */
export function parseRepo126(text: unknown): { owner: string; repo: string } | null {
  // No match gives an empty list, so both names are undefined and the result is null. Callers can
  // hand in missing values without checking first.
  const [, owner, repo] = written.exec(textOf(text).trim()) ?? []
  return owner && repo ? { owner, repo } : null
}

/** What the user has spoken of before. */
function lastRepo({ messages }: Chat): { owner: string; repo: string } | null {
  // Only the user's own messages count, and of those the last ten, so a repository named by the
  // assistant is never picked up here.
  const said = messages.filter(({ role }) => role === 'user').slice(-10)
  // Links are tried first and taken whole, so their inner parts are not found again as pairs. The
  // lookbehind keeps a pair from starting in the middle of a word or just after a slash.
  const named = said.flatMap(
    ({ content }) => content.match(/https?:\/\/github\.com\/\S+|(?<![\w/])[\w.-]+\/[\w.-]+/gi) ?? [],
  )
  // The latest mention wins. With no mention at all, undefined goes in and null comes out.
  return parseRepo126(named.at(-1))
}

/**
 * Changes `write.values` in place and returns undefined to go on, or a sentence if the repository
 * could not be looked up. The order matters: numbers and state are put right for every operation,
 * and only then do some operations leave early.
 */
async function prepare(write: Write): Promise<string | undefined> {
  const { values, op, chat } = write
  // Models put a number as "#12", and a state as what is done to get there.
  for (const name of ['number', 'issue_number', 'sub_issue_id']) {
    // Takes the last run of digits on the line: "#12" gives 12, and a link ending in
    // "lakes/issues/12" gives 12 as well. A value without digits stays as it is.
    const [digits] = /\d+(?!.*\d)/.exec(textOf(values[name])) ?? []
    if (digits) values[name] = Number(digits)
  }
  // Matches the beginning only, so "close", "closing" and "done" all become "closed". The next
  // line does the same for "open" and "reopen". `changed` depends on these two exact words.
  if (/^clos|^done|^schlie/i.test(textOf(values.state))) values.state = 'closed'
  if (/^(?:re)?open/i.test(textOf(values.state))) values.state = 'open'
  // A new repository has no owner and name to look up yet. Going on would fill in a repository
  // from the chat that has nothing to do with it.
  if (op === 'createRepo') return undefined
  // A commit message that is missing or empty is made from the path, such as "Update
  // docs/plan.md". One that was given is kept.
  if (op === 'saveFile' || op === 'deleteFile')
    values.message ||= `${op === 'saveFile' ? 'Update' : 'Delete'} ${values.path}`

  // The full name may have landed in any of these three, and the first that parses wins.
  // "ann/lakes" in `repo` therefore also replaces an `owner` that was given separately.
  const named = [values.repo, values.owner, values.url].map(parseRepo126).find(Boolean)
  // The chat is asked only if neither a repository nor an owner was given. A bare repository name
  // is kept for the lookup below, and assigning null changes nothing.
  if (named || !values.repo) Object.assign(values, named ?? (values.owner ? {} : lastRepo(chat)))
  // Past this line only one case is left: a repository name without an owner.
  if (values.owner || !values.repo) return undefined
  // One of the user's own goes by its name alone.
  const { ok, result, error, detail } = await write.read('getRepo', { repo: values.repo })
  if (!ok) return writeErrorLine127(error, detail)
  // Takes both parts from the full name in the result, so "lakes" becomes owner "ann" and repo
  // "lakes" if the result says "ann/lakes".
  Object.assign(values, parseRepo126(recordOf(result).full_name))
  return undefined
}

export const github: Changes = {
  rows,
  prepare,
  target(write) {
    const { values, op } = write
    // Dropping empty parts before joining gives "team/lakes" with an organization and just "lakes"
    // without one.
    if (op === 'createRepo') return [values.org, values.name].filter(Boolean).join('/')
    const number = values.number ?? values.issue_number
    return number ? `${repoOf(write)} #${number}` : repoOf(write)
  },
  place({ values, answer, op }) {
    const { owner, repo, path, branch, name } = values
    // The answer goes first because a newly created issue or pull request has its number only
    // there.
    const number = answer.number ?? values.number ?? values.issue_number
    // Without a full name in the answer, the name that was asked for is all there is to go by.
    // Spreading null adds nothing, so that case needs no check of its own.
    if (op === 'createRepo') return { ...parseRepo126(answer.full_name), ...(!answer.full_name && { name }) }
    // The values still name the repository that was forked; the fork itself is named only in the
    // answer.
    if (op === 'forkRepo') return { ...parseRepo126(answer.full_name) }
    // Number and path are left out altogether when undefined, rather than being set to undefined.
    // `branch` comes along only with a path.
    return { owner, repo, ...(number !== undefined && { number }), ...(path !== undefined && { path, branch }) }
  },
}
