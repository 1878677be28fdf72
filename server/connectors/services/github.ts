/*
 * Defines the github service: the operations that change something, a few reads that need more
 * care, and the others spread in from reading. A change usually collects its fields with filled,
 * sends them to a path from inRepo, inIssue or inPull, and returns the tidied answer. Where
 * several requests are needed their order matters: the current sha is looked up, the write
 * follows, and for branches the tip is read again to report whether the change is verified.
 * Refusals travel as Refused errors, and a few of them are turned into ordinary answers here.
 */
import type { github as changes, githubReads as reads } from '#connectors/operations/github'
import { asNumber, recordOf } from '#rules/record'
import { type Api, afterChange, at, inFolders, type Parameters, Refused, type Service } from '../service'
import { answerIn, asFlag, asList, filled, parsed, rowsOf } from '../values'
import { inIssue, inPull, inRepo, read, reading, tidy, toFile, told } from './github-reads'

/**
 * One service answers for both tables, so their ops are joined; the type then demands an entry for
 * each operation of either.
 */
type Leg = { auth: 'apikey'; ops: typeof changes.ops & typeof reads.ops }

export const github: Service<Leg> = {
  base: 'https://api.github.com',
  headers: ({ key }) => ({
    Authorization: `Bearer ${key}`,
    Accept: 'application/vnd.github+json',
    'X-GitHub-Api-Version': '2022-11-28',
  }),
  probe: (api) => api.get(at`/user`),
  ops: {
    getIssue: async (api, parameters) =>
      withBot(await read(api, inIssue(parameters)), 'assignees', 'copilot-swe-agent[bot]'),
    getPull: async (api, parameters) =>
      withBot(await read(api, inPull(parameters)), 'requested_reviewers', 'copilot-pull-request-reviewer[bot]'),
    getFile,
    async getRepo(api, { owner, repo, name }) {
      // The repository may come under either key, and repo wins. With neither, the call ends
      // before a request is made; without an owner, the account's own login is asked for.
      const called = repo || name
      if (!called) throw new Refused('invalid_request', { missing: 'repo' })
      return read(api, at`/repos/${owner || recordOf(await api.get(at`/user`)).login}/${called}`)
    },
    createIssue: async (api, parameters) =>
      tidy(await api.post(inRepo(parameters, at`/issues`), issueFields(parameters))),
    updateIssue: async (api, parameters) => tidy(await api.patch(inIssue(parameters), issueFields(parameters))),
    addComment: async (api, parameters) =>
      tidy(await api.post(inIssue(parameters, at`/comments`), { body: parameters.body })),
    async addSubIssue(api, parameters) {
      // People know an issue by its number, the service wants the id behind it.
      const child = await api.get(inRepo(parameters, at`/issues/${parameters.sub_issue_id}`)).catch(unlessMissing)
      // If issue 12 has the id 9001, then 9001 is sent. If there is no issue 12, the given 12 is
      // itself taken as the id.
      const id = recordOf(child).id ?? asNumber(parameters.sub_issue_id)
      return tidy(
        await api.post(inRepo(parameters, at`/issues/${parameters.issue_number}/sub_issues`), { sub_issue_id: id }),
      )
    },
    openPR: async (api, parameters) => {
      const { title, head, base, body, draft } = parameters
      return tidy(
        await api.post(inRepo(parameters, at`/pulls`), filled({ title, head, base, body, draft: asFlag(draft) })),
      )
    },
    editPR: async (api, parameters) => {
      const { title, body, state, base } = parameters
      return tidy(await api.patch(inPull(parameters), filled({ title, body, state, base })))
    },
    // A merge that GitHub refuses, for instance because of a conflict, is a result that the caller
    // can read, so it comes back as merged: false with the reason. Other failures, such as a pull
    // request that is not found, are still thrown.
    async mergePR(api, parameters) {
      // GitHub expects the head under the name sha, and merges only if the branch still ends
      // there.
      const { merge_method, commit_title, commit_message, expected_head_sha: sha } = parameters
      try {
        return await api.put(
          inPull(parameters, at`/merge`),
          filled({ merge_method, commit_title, commit_message, sha }),
        )
      } catch (error) {
        if (!(error instanceof Refused) || error.code !== 'provider_refused') throw error
        return { merged: false, message: error.details.detail ?? '' }
      }
    },
    updatePRBranch: async (api, parameters) => {
      const { expected_head_sha } = parameters
      return tidy(await api.put(inPull(parameters, at`/update-branch`), filled({ expected_head_sha })))
    },
    reviewPR: async (api, parameters) => {
      const { action, body, commit_id } = parameters
      // verdict throws for an unknown action while the body is being built, so no review is posted
      // then.
      return tidy(await api.post(inPull(parameters, at`/reviews`), filled({ event: verdict(action), body, commit_id })))
    },
    async addLineComment(api, parameters) {
      const { body, path, side, start_side } = parameters
      const [line, start_line] = [parameters.line, parameters.start_line].map(asNumber)
      const head = recordOf(recordOf(await api.get(inPull(parameters))).head)
      // Without a line the comment belongs to the file as a whole. With one it needs a side, and
      // RIGHT is the new version of the file. A start_line makes it span several lines.
      const where =
        line === undefined ? { subject_type: 'file' } : { line, side: side || 'RIGHT', start_line, start_side }
      // A line means something only in a certain commit, so without a commit_id the comment is
      // tied to the latest one of the pull request.
      const commit_id = parameters.commit_id || head.sha
      return tidy(await api.post(inPull(parameters, at`/comments`), filled({ body, path, commit_id, ...where })))
    },
    requestCopilotReview: async (api, parameters) =>
      tidy(
        await api.post(inPull(parameters, at`/requested_reviewers`), {
          reviewers: ['copilot-pull-request-reviewer[bot]'],
        }),
      ),
    async assignCopilot(api, parameters) {
      const { target_repo, base_branch, custom_instructions, custom_agent, model } = parameters
      const agent_assignment = filled({ target_repo, base_branch, custom_instructions, custom_agent, model })
      const body = { assignees: ['copilot-swe-agent[bot]'], agent_assignment }
      return tidy(await api.post(inRepo(parameters, at`/issues/${parameters.issue_number}/assignees`), body))
    },
    async createBranch(api, parameters) {
      const { branch, from } = parameters
      // Without a starting point the branch begins at HEAD, the tip of the default branch. The
      // commits path takes a branch, a tag or a hash and answers with the full sha, which the new
      // reference needs.
      const { sha } = recordOf(await api.get(inRepo(parameters, at`/commits${inFolders(from || 'HEAD')}`)))
      await api.post(inRepo(parameters, at`/git/refs`), { ref: `refs/heads/${branch}`, sha })
      // True only if the branch, read again, ends at the commit it was made from.
      return { branch, sha, verified: (await afterChange(tipOf(api, parameters, branch))) === sha }
    },
    async saveFile(api, parameters) {
      const { message, content, branch } = parameters
      // GitHub replaces a file only if it is told the sha of the present one. For a file that does
      // not exist yet the lookup gives undefined, and the write creates it.
      const sha = parameters.sha || (await shaOf(api, parameters))
      // The contents interface takes base64, of the text's UTF-8 bytes.
      const body = filled({ message, content: Buffer.from(String(content)).toString('base64'), branch, sha })
      const saved = recordOf(tidy(await api.put(toFile(parameters), body)))
      // The address lies inside content in the answer and is lifted to the top, where other
      // results have theirs.
      return { ...saved, html_url: recordOf(saved.content).html_url }
    },
    pushFiles,
    async deleteFile(api, parameters) {
      const { message, branch } = parameters
      const sha = parameters.sha || (await shaOf(api, parameters))
      // Unlike in saveFile, no sha means that there is nothing to delete.
      if (!sha) throw new Refused('not_found')
      // This DELETE carries a body, so it is put together by hand and goes through send. The
      // length is taken from the buffer, because a letter like "ü" is one character but two bytes.
      const body = Buffer.from(JSON.stringify(filled({ message, branch, sha })))
      const headers = { 'Content-Type': 'application/json', 'Content-Length': String(body.length) }
      return tidy(answerIn(await api.send(toFile(parameters), { method: 'DELETE', headers, body })))
    },
    createRepo: async (api, parameters) => {
      const { name, description, org } = parameters
      const [isPrivate, auto_init] = [parameters.private, parameters.auto_init].map(asFlag)
      const path = org ? at`/orgs/${org}/repos` : at`/user/repos`
      return tidy(await api.post(path, filled({ name, description, private: isPrivate, auto_init })))
    },
    forkRepo: async (api, parameters) => {
      const { name, organization } = parameters
      const default_branch_only = asFlag(parameters.default_branch_only)
      return tidy(await api.post(inRepo(parameters, at`/forks`), filled({ name, organization, default_branch_only })))
    },
    createCodespace: async (api, { repository_id, branch }) =>
      tidy(await api.post(at`/user/codespaces`, filled({ repository_id: asNumber(repository_id), ref: branch }))),
    ...reading,
  },
}

/** Nothing where there is none. */
function unlessMissing(error: unknown): undefined {
  // Made to be handed to catch: a missing thing becomes undefined, and every other error goes on
  // as it was.
  if (error instanceof Refused && error.code === 'not_found') return undefined
  throw error
}

/** GitHub shows its own assistant under a name of its own, and takes it under another. */
function withBot(found: unknown, field: string, login: string): unknown {
  // Only the login of "Copilot" is replaced, so that a name read here can be handed back in a
  // change. If the field holds no list, the answer is returned untouched.
  const people = recordOf(found)[field]
  if (!Array.isArray(people)) return found
  const known = rowsOf(people).map((person) => (person.login === 'Copilot' ? { ...person, login } : person))
  return { ...recordOf(found), [field]: known }
}

/**
 * Serves creating and updating alike. Labels and assignees are brought into lists and the
 * milestone into a number before they are sent.
 */
function issueFields({ title, body, state, state_reason, labels, assignees, milestone, type }: Parameters): object {
  return filled({
    title,
    type,
    body,
    state,
    state_reason,
    labels: asList(labels),
    assignees: asList(assignees),
    milestone: asNumber(milestone),
  })
}

const verdicts: Readonly<Record<string, string>> = { A: 'APPROVE', R: 'REQUEST_CHANGES', C: 'COMMENT' }

/** "approve", "request changes" or "comment", however it is written. */
function verdict(action: unknown): string {
  // Only the first letter counts: " request changes" gives R and so REQUEST_CHANGES. A missing
  // action becomes the text "undefined", whose U is not in the table, and is refused.
  const found = verdicts[String(action).trim().charAt(0).toUpperCase()]
  if (!found) throw new Refused('invalid_request', { missing: 'action' })
  return found
}

/**
 * A file of size 12 reads "12 bytes" and a directory "folder"; other kinds, such as a symlink,
 * show their type.
 */
const inFolder = ({ name, type, size }: Record<string, unknown>) => ({
  title: name,
  name: type === 'dir' ? 'folder' : type === 'file' ? `${size ?? 0} bytes` : type,
})

/** Files with text in them give their text, others their bytes. */
async function getFile(api: Api, parameters: Parameters): Promise<unknown> {
  const path = toFile(parameters)
  // If both are given, the branch wins over the ref.
  const query = { ref: parameters.branch || parameters.ref }
  const found = await read(api, path, query)
  // For a folder GitHub answers with a list of its entries, which is shown as one and has no
  // content to decode.
  if (Array.isArray(found)) return told(found, inFolder)
  // Content and encoding are taken out of the record, so the result holds the file once, as text
  // or as base64.
  const { content, encoding, ...file } = recordOf(found)
  const bytes =
    encoding === 'base64'
      ? Buffer.from(String(content), 'base64')
      : // Those of more than a megabyte come by themselves.
        (await api.send(path, { query, headers: { Accept: 'application/vnd.github.raw+json' } })).bytes
  const text = bytes.toString()
  // Bytes count as text only if they survive the way there and back. A lone FC byte is not UTF-8,
  // turns into a replacement character and encodes to other bytes. Zero bytes would survive, so
  // they are looked for separately.
  if (!text.includes('\0') && Buffer.from(text).equals(bytes)) return { ...file, text }
  return { ...file, base64: bytes.toString('base64'), mime: 'application/octet-stream', bytes: bytes.length }
}

/**
 * Undefined stands for a missing file; saveFile reads that as new, deleteFile as not found.
 * Without a branch, GitHub looks in the default one.
 */
async function shaOf(api: Api, parameters: Parameters): Promise<unknown> {
  const found = await api.get(toFile(parameters), { ref: parameters.branch }).catch(unlessMissing)
  return recordOf(found).sha
}

/**
 * Asks for the reference itself, so what comes back is the commit the branch points to now.
 */
async function tipOf(api: Api, parameters: Parameters, branch: unknown): Promise<unknown> {
  const reference = await api.get(inRepo(parameters, at`/git/ref/heads${inFolders(branch)}`))
  return recordOf(recordOf(reference).object).sha
}

/** All of them or none: the branch moves once, to a commit with everything in it. */
async function pushFiles(api: Api, parameters: Parameters): Promise<unknown> {
  // The files may also arrive as JSON text, which is parsed first.
  const files = rowsOf(typeof parameters.files === 'string' ? parsed(parameters.files) : parameters.files)
  // Checked before the first request. An empty content is allowed, since a file may be empty, so
  // its type is tested and not its truth; a path must not be empty.
  if (files.length === 0 || !files.every(({ path, content }) => path && typeof content === 'string')) {
    throw new Refused('invalid_request', { missing: 'files' })
  }
  const branch = parameters.branch || recordOf(await api.get(inRepo(parameters))).default_branch
  const parent = await tipOf(api, parameters, branch)
  const before = recordOf(await api.get(inRepo(parameters, at`/git/commits/${parent}`)))
  // The new tree is laid over that of the parent commit. Without base_tree the commit would hold
  // nothing but the files given here, and the others would be gone from the branch.
  const tree = await api.post(inRepo(parameters, at`/git/trees`), {
    base_tree: recordOf(before.tree).sha,
    tree: files.map(({ path, content }) => ({ path, content, mode: '100644', type: 'blob' })),
  })
  const commit = recordOf(
    await api.post(inRepo(parameters, at`/git/commits`), {
      message: parameters.message,
      tree: recordOf(tree).sha,
      parents: [parent],
    }),
  )
  // Until here no branch has changed, so a failure in an earlier step leaves the repository
  // looking as before. The move is not forced: if someone else has pushed since the parent was
  // read, GitHub refuses it and their commit stays.
  await api.patch(inRepo(parameters, at`/git/refs/heads${inFolders(branch)}`), { sha: commit.sha })
  const verified = (await afterChange(tipOf(api, parameters, branch))) === commit.sha
  return { branch, sha: commit.sha, html_url: commit.html_url, verified }
}
