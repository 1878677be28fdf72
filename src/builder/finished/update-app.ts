/*
 * Starts a new pass over a finished build so that a request changes some of its files. Control
 * runs from the pending requirements on the chat, through a wait for a running build, to a choice
 * of files: by the names in the request if these suffice, else by asking a model. After that the
 * job is refitted in place, saved and handed to buildRunPass, which works from the chat's id. The
 * checks that can still turn the request down come before the step that archives old texts and
 * resets the job, so that order must stay.
 */
import { transitionConversationState20 } from '#builder/conversation'
import { completionChain31 } from '#builder/delivery/finish'
import { buildZipName } from '#builder/delivery/zip'
import { archiveFileVersion20 } from '#builder/finished/file-history'
import { namesAllFiles, scopeOf, scopeRule54 } from '#builder/finished/which-files'
import { buildLog } from '#builder/job/activity'
import type { BuildJob, PlannedEntry } from '#builder/job/job-record'
import { isUntold, letBegin } from '#builder/job/job-status'
import { isBuilding } from '#builder/job/lock'
import { cleanManifest35, parseBuildManifest } from '#builder/plan/files-in-plan'
import type { BuildSpec } from '#builder/plan/requirements'
import { jobStart20, makeAuthorization20 } from '#builder/plan/users-yes'
import { buildRunPass } from '#builder/run-build'
import { builderSays } from '#builder/says'
import { buildCallPlan } from '#builder/write/ask-model'
import { buildSys20 } from '#builder/write/system-text'
import { postAssistant20 } from '#chats/post'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { parseZipName } from '#files/archives/archive-name'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { isSafePath } from '#rules/builds/project-paths'
import type { Requirement } from '#rules/builds/requirements'
import { cut } from '#rules/text'

/**
 * Told to the model in the prompt and enforced again on its answer, as it may list more. Files
 * that the request itself names are not capped by this.
 */
const mostFiles = 8
const waitMs = 120_000

/**
 * Changes a finished build as it was asked: only the files that it concerns are written again, each from its own text.
 * False when there is nothing to start, and then nothing has changed.
 */
export async function iterateBuild38(chat: Chat, job: BuildJob, request: string, stop?: AbortSignal): Promise<boolean> {
  // Taken before the first await, so a second call with the same message finds nothing pending
  // while this one waits. The returns below don't put it back.
  const requirements = takeUpdate(chat, request)
  if (requirements.length === 0) return false
  if (!(await hasEnded(chat, job))) {
    await postAssistant20(chat, builderSays(chat)('isRunning'))
    return true
  }
  const specText = requirements.map(({ claim }) => claim).join('\n')
  const paths = scopeRule54(specText)?.paths.filter(isSafePath)
  // With app.js there, "make the title in app.js blue" settles the targets without a model. "fix
  // the port in server.js" with no such file gives null, and planIterate38 has to look.
  const named = paths?.length && namesAllFiles(specText, paths, Object.keys(job.files ?? {})) ? paths : null
  const targets = named?.map((path): PlannedEntry => ({ path })) ?? (await planIterate38(job, request, stop))
  // Has to stand before the check for 'unreachable': a call that fails because of the stop ends as
  // that too, and would leave a notice.
  if (stop?.aborted) return false
  if (targets === 'unreachable') {
    job.notice = builderSays(chat)('stage.notChanged')
    save(chat)
    return false
  }
  // The waits above give time for another job or build to take this chat. Nothing is awaited from
  // here to the start of the pass, so what is checked here still holds there.
  if (targets.length === 0 || chat.buildJob !== job || isBuilding(chat)) return false
  const spec: BuildSpec = { specText, requirements, revision20: 0, what_user_wants: specText }
  const name = buildZipName(chat, job)
  try {
    jobStart20(spec, makeAuthorization20(spec, null, 'update'), chat, job)
  } catch {
    return false
  }
  // The project is still the same, so its archive isn't called after the change, unless that is what was asked for.
  chat.buildZipName = parseZipName(request) || name
  const files = job.files ?? {}
  // Holds just the targets that exist. If app.js is there and help.js is new, only app.js gets a
  // backup and a seed, and help.js is written from nothing.
  const originals = Object.fromEntries(targets.flatMap(({ path }) => (path in files ? [[path, files[path]!]] : [])))
  for (const [path, text] of Object.entries(originals)) archiveFileVersion20(job, path, text, 'before update write')
  // A locked scope refuses paths outside it. One made of the names alone would block the other
  // files that the model chose, such as the page that is to show items.json.
  if (paths && !named) job.scope20 = scopeOf(targets)
  // The copy of files is needed because the pass may write to job.files itself. Fresh originals
  // come last in seedFiles, so they win over older seeds of the same path.
  Object.assign(job, {
    preIterate99: { ...files },
    iterateBackup: originals,
    seedFiles: { ...job.seedFiles, ...originals },
    iterateRequest: request,
    manifest: targets.map(({ path, desc }) => ({
      path,
      desc: `Apply this update: ${request}${desc ? ` — specifically: ${desc}` : ''}`,
      ...(path in originals && { seed: true as const }),
    })),
    retryOnly20: targets.map(({ path }) => path),
    failed: [],
    completionPosted: false,
    incompletePosted20: false,
    autoRepairCount81: 0,
    startedAt: Date.now(),
    finishedAt: 0,
    current: '',
    notice: '',
  } satisfies BuildJob)
  letBegin(job)
  const count = `${targets.length} ${targets.length === 1 ? 'file' : 'files'}`
  buildLog(job, '🔁', `Updating ${count} for: ${cut(request, 80)} — everything else stays as it is.`)
  save(chat)
  // Not awaited: true means that the pass has begun, not that it went well.
  void buildRunPass(chat.id)
  return true
}

/** What this very message wants changed. It is there once, so that no later turn can order it again. */
function takeUpdate(chat: Chat, request: string): Requirement[] {
  // Cleared even when the text doesn't match this request, in which case no requirements are
  // returned.
  const pending = chat.conv20?.pendingUpdate20
  if (pending) transitionConversationState20(chat, { pendingUpdate20: null })
  return pending?.text && pending.text.trim() === request.trim() ? [...pending.requirements] : []
}

/** Another window that has the build hands it over before this one changes it, or only one of both would be told of. */
async function hasEnded(chat: Chat, job: BuildJob): Promise<boolean> {
  // The clock starts before the chain is awaited, so time spent there shortens the polling below.
  const until = Date.now() + waitMs
  await completionChain31.get(chat.id)
  // A job that is merely untold prolongs the wait but doesn't count in the result: once time is
  // up, it passes as ended.
  while ((isBuilding(chat) || isInFlightJobStatus1(job.status) || isUntold(job)) && Date.now() < until) {
    await new Promise((wake) => setTimeout(wake, 100))
  }
  return !isBuilding(chat) && !isInFlightJobStatus1(job.status)
}

const written = /\.(?:js|mjs|cjs|ts|json|html|css|md|py|txt)$/i
/**
 * Matches .env, config/.env and .env.local. Such files are refused even if the project has them,
 * unlike other existing files, which may have an extension that isn't in the list above.
 */
const settings = /(?:^|\/)\.env(?:\.[^/]*)?$/i

const planIn = (reply: string) => cleanManifest35(parseBuildManifest(reply))

/** Which files a change concerns, as a model sees it. */
export async function planIterate38(
  { files = {} }: BuildJob,
  request: string,
  stop?: AbortSignal,
): Promise<PlannedEntry[] | 'unreachable'> {
  const current = Object.entries(files).map(([path, text]) => `${path} (${text.length} chars)`)
  const prompt = [
    'An existing project is being UPDATED — most of it stays exactly as it is.',
    `CURRENT FILES: ${current.join(', ')}`,
    `THE USER ASKS: "${request}"`,
    `Answer with ONLY a JSON object such as {"files": [{"path": "app.js", "desc": "what changes in this file"}]}, listing only the files that must be created or modified, at most ${mostFiles} files. Files you do not list stay byte-for-byte identical, so do NOT list a file unless it truly must change. Prefer editing the file that already owns the feature: add commands to the existing category file, and list the entry file only when registration must change. List the files in dependency order: files with no imports first, the entry point last. Keep it minimal — only files truly needed. No prose, no code.`,
  ].join('\n\n')
  // A failed call becomes an empty reply, so the caller sees 'unreachable' in place of an
  // exception.
  const ask = () => buildCallPlan(prompt, buildSys20(), stop).catch(() => '')
  const first = await ask()
  if (!first) return 'unreachable'
  // Small models often talk about the change in place of naming its files.
  const isTalk = (reply: string) => !planIn(reply) && !/"files"\s*:\s*\[\s*\]/.test(reply)
  // An explicit empty list counts as an answer and isn't asked again; it leads to no targets.
  const answer = isTalk(first) && !stop?.aborted ? await ask() : first
  // If both replies are talk, a project of one file can only mean that file. With no files at all,
  // the empty path is dropped by the filter below.
  const [only = '', ...others] = Object.keys(files)
  const planned = planIn(answer)?.files ?? (isTalk(answer) && others.length === 0 ? [{ path: only, desc: '' }] : [])
  return planned
    .filter(({ path }) => isSafePath(path) && !settings.test(path) && (path in files || written.test(path)))
    .slice(0, mostFiles)
}
