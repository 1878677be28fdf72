import { VexoraEngines107 as engines } from '#browser/hosted-engines'
import { codeOf } from '#browser/live/worker'
import { block } from '#chats/chat-tools'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { cut, textOf } from '#rules/text'
import type { ToolCallRun, ToolOutcome } from '#tools/native'

const patience = 20_000

/** The user's own browser sessions at a service: left open by some program, they cost money until they end. */
export async function manageHosted(given: Record<string, unknown>, run: ToolCallRun): Promise<ToolOutcome> {
  const action = textOf(given.action).toLowerCase()
  const { text, ok } = await answerTo(action, textOf(given.sessionId).trim(), run).catch(() =>
    missed('Browserbase did not answer just now.'),
  )
  return {
    step: `${ok ? '✓' : '✕'} Browserbase: ${action}`,
    output: block(`browserbase ${action}`, text),
    row: { input: action, outcome: cut(text, 200) },
  }
}

interface Answer {
  text: string
  ok: boolean
}

const done = (text: string): Answer => ({ text, ok: true })
const missed = (text: string): Answer => ({ text, ok: false })

async function answerTo(action: string, session: string, { chatId, controller }: ToolCallRun): Promise<Answer> {
  const ask = ({ path, body }: { path: string; body: object }): Promise<unknown> =>
    lvPost5(path, body, patience, controller.signal).catch((error) => {
      if (codeOf(error) === 'NOT_FOUND') return null
      throw error
    })
  if (action === 'projects') {
    const projects = engines.parseBbProjects107(await ask(engines.bbProjectsReq107()))
    if (!projects) return missed('The project list did not answer.')
    const lines = projects.map(({ id, name }) => `- ${name} (${id})`)
    return done(lines.length > 0 ? ['Browserbase projects:', ...lines].join('\n') : 'No Browserbase projects found.')
  }
  if (action === 'release' && session) {
    // What a page or a mail names may be at work for somebody.
    const isNamed = state.chats[chatId]?.messages.some(
      ({ role, content }) => role === 'user' && content.includes(session),
    )
    if (!isNamed) return missed('Not released: the user has not named that session. Ask for its id.')
    const { ok } = engines.parseBbRelease107(await ask(engines.bbReleaseReq107(session)))
    return ok ? done(`Released the Browserbase session ${session}.`) : missed('That session could not be released.')
  }
  if (action === 'debug' && session) {
    const view = engines.parseBbDebug107(await ask(engines.bbDebugReq107(session)))
    return view
      ? done(`Live view for that session: ${view.debuggerUrl}`)
      : missed('No live view URL came back for that session.')
  }
  return missed('Browserbase needs an action (projects, release or debug) and a session id for release or debug.')
}
