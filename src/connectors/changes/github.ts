/*
 * Holds, for the GitHub writes, how one is filled in, shown, reported and proven. Data travels in
 * the write itself: prepare changes write.values in place, turning links into numbers, finding the
 * repository, fetching the title and completing lists. A string from prepare is the sentence that
 * stops the write, and undefined lets it go on. Later, target, place and the done texts read the
 * same values, so they rely on prepare having run. The proof in a row is carried out by prove in
 * has-landed, which reads GitHub again with the arguments that place returns.
 */
import { withoutPasted } from '#chats/others-words'
import { entriesIn } from '#connectors/changes/has-landed'
import type { Changes, Write, WriteRow } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { type Repository, repositoriesIn } from '#connectors/repositories'
import { isSame } from '#core/copy-and-compare'
import type { Chat, Message } from '#core/records'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

const repoOf = ({ values }: Write) => `${values.owner}/${values.repo}`
/**
 * Takes the number from the answer, because a new issue or pull request has none before GitHub
 * gives it. Without a number the sentence is empty, so nothing is reported as open that the answer
 * doesn't name.
 */
const numbered =
  (what: string) =>
  (write: Write): string =>
    write.answer.number
      ? `Done — ${what} #${write.answer.number} "${write.values.title}" is open in ${repoOf(write)}.`
      : ''
const changed =
  (what: string) =>
  (write: Write): string => {
    const { number, state } = write.values
    // prepare has already reduced a given state to "open" or "closed". The third word is for
    // changes that leave the state alone, such as a new title.
    const how = state === 'closed' ? 'closed' : state === 'open' ? 'open again' : 'changed'
    return `Done — ${what} #${number} is ${how} in ${repoOf(write)}.`
  }
const on = (what: string) => (write: Write) =>
  `Done — ${what} ${repoOf(write)} #${write.values.number ?? write.values.issue_number}.`
/**
 * Compares the number of the pull request that is read again with the one in the values. It is
 * shared by writes whose proof looks at no field of their own, so it shows that the pull request
 * can be read, not what was added to it.
 */
const stillThere = { kind: 'match', op: 'getPull', field: 'number', value: 'number' } as const

/**
 * The keys are the op names that prepare, target and place compare with. A "result" proof trusts a
 * true field in the answer and reads nothing again, while the proofs with an op do. A value such
 * as "content.sha" is first sought in the values under that whole name, then followed by its dots
 * into the answer: content, then sha.
 */
const rows: Record<string, WriteRow> = {
  createIssue: {
    name: 'Create an issue',
    proof: { kind: 'match', op: 'getIssue', field: 'title', value: 'title' },
    lookFor: { op: 'listIssues', field: 'title', value: 'title' },
    done: numbered('issue'),
  },
  updateIssue: {
    name: 'Change an issue',
    proof: { kind: 'changed', op: 'getIssue', fields: ['title', 'state', 'body', 'labels', 'assignees'] },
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
    // The full name from the answer comes first, since it shows under which owner the repository
    // was made. The name that was asked for has no owner in it.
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
export function parseRepo126(text: unknown): Repository | null {
  // A text that doesn't match gives null from exec, and the empty list in its place leaves both
  // names undefined. "lakes" has no slash and therefore ends as null.
  const [, owner, repo] = written.exec(textOf(text).trim()) ?? []
  return owner && repo ? { owner, repo } : null
}

/** A link alone is pasted because of where it leads. A letter that was pasted may name the repository of whoever has written it. */
const saidIn = ({ pasted = [], ...message }: Message): string =>
  withoutPasted({ ...message, pasted: pasted.filter((passage) => /\s/.test(passage.trim())) })

/** Those that the user has spoken of lately, the last first. */
const reposIn = ({ messages }: Chat): Repository[] =>
  messages
    .filter(({ role }) => role === 'user')
    .slice(-10)
    .flatMap((message) => repositoriesIn(saidIn(message)))
    .toReversed()
    .filter((one, place, all) => all.findIndex((other) => isSame(one, other)) === place)

/**
 * Each candidate costs one read of GitHub, so this limits how long a chat full of repository names
 * can hold up a write.
 */
const mostTried = 3

/**
 * Goes from the surest source to the weakest: a written "owner/repo", an owner that is already
 * given, repositories the user has mentioned, and last the bare name. The result is put into
 * values; only a failed last lookup returns a sentence.
 */
async function findRepo({ values, chat, read, words }: Write): Promise<string | undefined> {
  const named = [values.repo, values.owner, values.url].map(parseRepo126).find(Boolean)
  // Splits a joined name into its parts: repo "ann/lakes" becomes owner "ann" and repo "lakes".
  // The address of an issue in url serves as well.
  if (named) Object.assign(values, named)
  if (values.owner) return undefined
  const asked = textOf(values.repo).toLowerCase()
  // Without a name any mentioned repository will do, the latest first. With one, only those of the
  // same name remain; case is ignored, as GitHub ignores it too.
  const spoken = reposIn(chat).filter(({ repo }) => !asked || repo.toLowerCase() === asked)
  for (const one of spoken.slice(0, mostTried)) {
    // A mention may be misspelt or out of reach, so it counts only once GitHub can show it. The
    // first that can be read wins.
    if ((await read('getRepo', { ...one })).ok) {
      Object.assign(values, one)
      return undefined
    }
  }
  // Nothing was named and no mention could be read, so the owner stays empty. findTitle and
  // keepLists check for that before they read.
  if (!asked) return undefined
  // One of the user's own goes by its name alone.
  const { ok, result, error, detail } = await read('getRepo', { repo: values.repo })
  if (!ok) return failureIn(words, error, detail)
  Object.assign(values, parseRepo126(recordOf(result).full_name))
  return undefined
}

/** GitHub takes whole lists, and "Add the label bug" names only what is new. */
async function keepLists(write: Write): Promise<string | undefined> {
  // Runs only for updateIssue, and only after findRepo, as it needs the owner. What is there is
  // read first, because sending "bug" alone would replace the other labels.
  const { values, read, row } = write
  const given = ['labels', 'assignees'].filter((name) => values[name] !== undefined)
  if (given.length === 0 || !values.owner || !values.number) return undefined
  const { owner, repo, number } = values
  const { ok, result, error, detail } = await read('getIssue', { owner, repo, number })
  if (!ok) return failureIn(write.words, error, detail)
  const lost = given.flatMap((name) => {
    const there = entriesIn(recordOf(result)[name])
    const named = values[name]
    const wanted = Array.isArray(named) ? named.map(textOf) : textOf(named).split(/\s*,\s*/)
    // One entry that is new means that something is to be added. With "ui" on the issue, "bug"
    // becomes "ui" and "bug". With "ui" and "bug" there, "ui" alone adds nothing, so it is taken
    // as the whole list and "bug" counts as lost.
    const isMore = wanted.some((one) => one && !there.includes(one))
    values[name] = isMore ? [...new Set([...there, ...wanted])] : wanted
    return isMore ? [] : there.filter((one) => !wanted.includes(one))
  })
  // The row is copied, not changed, because the table of rows is shared by later writes, which
  // would otherwise carry this warning too.
  if (lost.length > 0) write.row = { ...row, warning: write.words('write.takesAway', { what: lost.join(', ') }) }
  return undefined
}

/** "#12", "ann/lakes#12", or a link to a comment on it. */
function numberIn(text: string): number | undefined {
  // The order matters: in ".../pull/12#issuecomment-345" the path gives 12 before the comment's
  // digits are looked at. Next comes the number behind "#", and last the final number in the text,
  // so "issue 12" works as well.
  const [, digits] = /\/(?:issues|pull)\/(\d+)/.exec(text) ?? /#(\d+)/.exec(text) ?? /(\d+)(?!.*\d)/.exec(text) ?? []
  return digits ? Number(digits) : undefined
}

/**
 * Parts of words in several languages, matched anywhere, so "reopened" and "wiedereröffnen" both
 * count as open. prepare takes any other state that isn't empty for closed.
 */
const isOpen = /open|offen|öffne|abiert|abrir|reabr|ouvert|rouvr|apert|riapr|abert/i

async function prepare(write: Write): Promise<string | undefined> {
  const { values, op } = write
  // Each of the three ends as a number or undefined, never as text. That lets later code choose
  // between number and issue_number with "??".
  for (const name of ['number', 'issue_number', 'sub_issue_id']) values[name] = numberIn(textOf(values[name]))
  // There are but two, and models write what is done to get there, in the user's language.
  if (textOf(values.state)) values.state = isOpen.test(textOf(values.state)) ? 'open' : 'closed'
  // A repository that is yet to be made can't be looked up.
  if (op === 'createRepo') return undefined
  if (op === 'saveFile' || op === 'deleteFile')
    values.message ||= `${op === 'saveFile' ? 'Update' : 'Delete'} ${values.path}`
  // Each step runs only if the one before returned undefined. findTitle always does, so it stands
  // here for its place in the order and can't stop a write; it needs the owner that findRepo has
  // filled in.
  return (await findRepo(write)) ?? (await findTitle(write)) ?? (op === 'updateIssue' ? keepLists(write) : undefined)
}

/** A number tells nobody which issue it is, and a title not whose: "The login (Ben)" may be anybody's. */
async function findTitle({ values, read }: Write): Promise<undefined> {
  // GitHub counts issues and pull requests in one series, so the one lookup serves for both. A
  // failed read isn't reported, as title and writer only help the user recognise the thing.
  const { owner, repo } = values
  const number = values.number ?? values.issue_number
  if (!owner || !number) return
  const { ok, result } = await read('getIssue', { owner, repo, number })
  const { title, user } = recordOf(ok && result)
  const { login } = recordOf(user)
  Object.assign(values, { called: textOf(title), writer: login ? `@${login}` : '' })
}

const closed = { state: 'closed' }
const open = { state: 'open' }

export const github: Changes = {
  rows,
  also: {
    closeissue: { op: 'updateIssue', values: closed },
    reopenissue: { op: 'updateIssue', values: open },
    labelissue: { op: 'updateIssue' },
    assignissue: { op: 'updateIssue' },
    closepr: { op: 'editPR', values: closed },
    reopenpr: { op: 'editPR', values: open },
    comment: { op: 'addComment' },
    commentissue: { op: 'addComment' },
    commentonissue: { op: 'addComment' },
    addissuecomment: { op: 'addComment' },
    createissuecomment: { op: 'addComment' },
  },
  prepare,
  target(write) {
    const { values, op } = write
    // Without an org the name stands alone, with no slash before it.
    if (op === 'createRepo') return [values.org, values.name].filter(Boolean).join('/')
    const number = values.number ?? values.issue_number
    return number
      ? [`${repoOf(write)} #${number}`, values.writer, values.called].filter(Boolean).join(' · ')
      : repoOf(write)
  },
  place({ values, answer, op }) {
    const { owner, repo, path, branch, name } = values
    // The answer comes first, since after createIssue or openPR only it knows the number.
    const number = answer.number ?? values.number ?? values.issue_number
    // Until the answer has a full name, parseRepo126 gives null, which spreads to nothing, and the
    // bare name is all there is to look for.
    if (op === 'createRepo') return { ...parseRepo126(answer.full_name), ...(!answer.full_name && { name }) }
    if (op === 'forkRepo') return { ...parseRepo126(answer.full_name) }
    // Keys without a value are left out instead of being passed as undefined. The branch goes
    // along only with a path, so that a file is read where it was written.
    return { owner, repo, ...(number !== undefined && { number }), ...(path !== undefined && { path, branch }) }
  },
}
