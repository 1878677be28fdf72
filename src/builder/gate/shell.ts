import { chatsWith } from '#builder/finished/same-app'
import type { BuildJob } from '#builder/job/job-record'
import { reachIn } from '#chats/known-addresses'
import { holdsOthersWords } from '#chats/others-words'
import { sessionNode84 } from '#relay/nodes'
import { textOf } from '#rules/text'
import { isSandboxed } from '#tools/commands/place'
import { sessionGet84 } from '#tools/commands/record'
import { forgetShell, putIntoShell, sessionPoll84, sessionSend84, sessionStart84 } from '#tools/commands/shell'

export interface Ran {
  /** Null where it was cut off: then it says nothing for or against the project. */
  code: number | null
  out: string
}

export interface GateShell {
  run(command: string, ms: number): Promise<Ran>
  close(): Promise<void>
}

/** Run by Node.js, which every sandbox has. */
const unpack = `const fs = require("fs"), { dirname, join } = require("path")
for (const [path, [text, form]] of Object.entries(JSON.parse(fs.readFileSync("project.json", "utf8")))) {
  const place = join("src", path)
  fs.mkdirSync(dirname(place), { recursive: true })
  fs.writeFileSync(place, text, form)
}`
  .replace(/\n\s*/g, '; ')
  .replace(/\{; /g, '{ ')
  .replace(/; \}$/, ' }')

/**
 * A shell of its own for trying out a project, with its files in it. Nobody has read the code yet, so it runs in a sandbox
 * or not at all. The answer is why there is none.
 */
export async function openGateShell(
  { files = {}, binaryFiles116 = {}, jobId20 }: BuildJob,
  more: Readonly<Record<string, string>> = {},
  stop?: AbortSignal,
): Promise<GateShell | string> {
  const node = sessionNode84()
  const none = 'The isolated code runner is unavailable.'
  if (!node || !isSandboxed(node)) return none
  const key = `gate-${jobId20 ?? 'build'}`
  // A page that was closed meanwhile has left its own, with files from then.
  if (sessionGet84(key)) await forgetShell(key)
  // The user has said yes to the build, and nothing of it leaves the sandbox. Who forbids shells has none here either.
  // An app may stand in several chats, and a letter have been read in any of them.
  const steered = chatsWith(jobId20 ?? null).find(holdsOthersWords)
  const started = await sessionStart84(key, { agreed: true, reach: reachIn(steered) })
  if (!started.ok) return 'No code runner was available.'
  const { sessionId, node: place } = started.session
  if (!isSandboxed(place)) {
    await forgetShell(key)
    return none
  }
  const controller = new AbortController()
  const halt = () => controller.abort()
  stop?.addEventListener('abort', halt)
  const shell: GateShell = {
    async run(command, ms) {
      // A shell that is lost begins anew by itself, maybe on a server without a sandbox.
      if (sessionGet84(key)?.sessionId !== sessionId) return { code: null, out: 'The isolated code runner was lost.' }
      const sent = await sessionSend84(key, command)
      if (!sent.ok) return { code: null, out: sent.reason }
      const polled = await sessionPoll84(key, { maxWaitMs: ms, ctrl: controller })
      const hasEnded = polled.ok && polled.idle && !polled.rehydrated
      return { code: hasEnded ? polled.code : null, out: polled.out }
    },
    async close() {
      stop?.removeEventListener('abort', halt)
      await forgetShell(key)
    },
  }
  const project = Object.fromEntries(
    Object.entries({ ...files, ...more }).map(([path, text]) => [
      path,
      [textOf(text), Object.hasOwn(binaryFiles116, path) ? 'base64' : 'utf8'],
    ]),
  )
  const text = JSON.stringify(project)
  await putIntoShell(key, [{ name: 'project.json', file: new File([text], 'project.json') }])
  const { code, out } = await shell.run(`node -e '${unpack}' && cd src`, 30_000)
  if (code === 0) return shell
  console.warn(`A project could not be unpacked: ${out.slice(0, 300)}`)
  await shell.close()
  return 'The project could not be prepared for the isolated runner.'
}
