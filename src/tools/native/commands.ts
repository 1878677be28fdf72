/*
 * Gives a model one tool that runs shell commands, and turns what came of it into text for the
 * model, a step for the user and fields for the answer. A call passes a row of refusals before
 * anything runs, then goes either to a shell that stays open or to a single run. Where a command's
 * reach is limited, it gets a shell of its own under another id, apart from the one the user works
 * in. The chat in the shared state is read for the user's last message and marked when a command
 * has reached out.
 */
import { block } from '#chats/chat-tools'
import type { CommandRun } from '#chats/messages/message-fields'
import { surelyOwn } from '#chats/others-words'
import { state } from '#core/state'
import { execBase76, execNodeFresh24 } from '#relay/nodes'
import { chartFromTerminal68 } from '#render/charts'
import { cut, oneLine, textOf } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'
import { withoutFile } from '#tools/code-to-command'
import { shellTold } from '#tools/commands/follow'
import { isSandboxed, whyNoCommands } from '#tools/commands/place'
import { ownShell, sessionGet84 } from '#tools/commands/record'
import { runInSandbox } from '#tools/commands/run'
import { runSessionCommand84, sessionStop84 } from '#tools/commands/shell'
import { checkCommand } from '#tools/commands/what-never-runs'
import type { NativeTool, ToolCallRun, ToolOutcome } from '#tools/native'
import { says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/** A model's own commands run only where nothing of the user's can be reached. */
const hasSandbox = () => !whyNoCommands() && isSandboxed(execBase76())

export const commandTools: Readonly<Record<string, NativeTool>> = {
  run_command: {
    description:
      'Run a real shell command in a Linux sandbox and get its REAL output (node, python, curl, math, parsing, checking whether a site or service responds). Use this instead of guessing, estimating or simulating any result. Set session to true when the work needs a shell that stays open between turns (a server, a long build, a watch) — it starts one if needed and asks first. Set session to "stop" to end the chat’s shell.',
    parameters: {
      command: { type: 'string', description: 'The shell command to run' },
      timeout: {
        type: 'number',
        description:
          'Maximum wait in milliseconds for a one-shot run (1000-600000, default 30000; the execution server caps one-shot runs at 15000 ms — for longer work use session: true)',
      },
      // Some servers fail on a parameter that may be of two types.
      session: {
        type: 'string',
        description:
          '"true" runs the command in the chat’s open shell (starting one if needed), "stop" ends the chat’s shell; leave it out for a single run',
      },
    },
    required: ['command'],
    label: 'Running in the sandbox…',
    isThere: hasSandbox,
    run: runCommand,
  },
}

/** In the shell of the user their server may run, and a line in its log may want it closed. */
function ordersEnd(chatId: string): boolean {
  // Only the latest message of the user counts, and of it only what is surely their own words.
  // Without such a message the text is empty.
  const message = state.chats[chatId]?.messages.findLast(({ role }) => role === 'user')
  const own = message ? surelyOwn(message) : ''
  // Both must hold: a word for ending is there, and it is told as an order rather than merely
  // mentioned.
  return says(own, 'stop', 'finish', 'quit', 'shut') && isToldAsOrder(own, ['stop', 'finish', 'quit', 'shut'])
}

const goesOn = 'It has not ended: it is still running, or waits for an answer.'

/**
 * "stop" is handled before the refusals, so a shell can be closed even where the user wants
 * nothing run or no server answers.
 */
async function runCommand(given: Record<string, unknown>, run: ToolCallRun): Promise<ToolOutcome> {
  const command = textOf(given.command).trim()
  const told = (body: string) => block('run', body)
  const refused = (why: string): ToolOutcome => ({ step: '', output: told(why) })
  const session = textOf(given.session)
  if (session === 'stop') {
    await sessionStop84(ownShell(run.chatId))
    // Without a limit on its reach the model may close the chat's shell too. With one, it needs
    // the user's own order, and otherwise only the model's shell is closed.
    const mayClose = !run.reachFor(command) || ordersEnd(run.chatId)
    if (mayClose) await sessionStop84(run.chatId)
    const isOpen = sessionGet84(run.chatId) !== null
    return isOpen
      ? refused('Your own shell is closed. That of the user stays open: only they can want it closed.')
      : { step: '✓ Closed the shell', output: told('The shell of this chat is closed.') }
  }
  if (run.noCommands) return refused('Not run: the user wants nothing run. Answer in words alone.')
  if (!(await execNodeFresh24())) {
    return refused(
      `No execution server is available — the fleet node and the Worker relay could not be reached — so this was NOT run: ${command}`,
    )
  }
  // The tool was offered under the same condition, but that was earlier, and there has been a wait
  // since. So it is asked again right before the run.
  if (!hasSandbox()) {
    return refused('Not run: commands run here only when the user says so. Show the command, so that they can.')
  }
  const { refusal } = checkCommand(command)
  if (refusal) return refused(`Not run: ${refusal}`)
  const reach = run.reachFor(command)
  // Any session value but "true" means a single run here. A timeout that is missing, zero or no
  // number becomes undefined, as Number gives NaN or 0 for it.
  const result =
    session === 'true'
      ? await runSessionCommand84(reach ? ownShell(run.chatId) : run.chatId, command, run.controller, { reach })
      : await runInSandbox(command, run.controller, { timeoutMs: Number(given.timeout) || undefined, reach })
  const { out, code, ok, error, reason, reached } = result
  const chat = state.chats[run.chatId]
  if (reached && chat) chat.othersRead = true
  // A page may have told it what to run, in a form that nobody can read.
  const terminal: CommandRun = { cmd: withoutFile(command), out, code, ok }
  const chart68 = chartFromTerminal68(command, out)
  // Only one of the two kinds of result may carry a session, so the field is looked for before it
  // is read.
  const shell = 'session' in result && result.session
  const shown = cut(oneLine(command), 60)
  // Output wins over the reason for an error, so what a command printed before it failed still
  // reaches the model.
  const body = error && !out ? reason || 'The user did not let it run, or it did not finish.' : out || '(no output)'
  // Many a command fails without a word, and would seem to have worked.
  const ending = code ? `It ended with exit code ${code}.` : 'stillRunning' in result && result.stillRunning && goesOn
  // The mark in the step follows the error alone, while the row asks for ok and no exit code: a
  // run without an error that ends with code 2 shows "✓ … — exit code 2" and counts as failed.
  // Only the output is wrapped as untrusted; the command and the ending are the app's own lines.
  return {
    step: `${error ? '✕' : '✓'} Ran in sandbox: ${shown}${code ? ` — exit code ${code}` : ''}`,
    output: told([`$ ${command}`, untrusted(body, 'command'), ending].filter(Boolean).join('\n')),
    row: { input: shown, outcome: ok && !code ? 'success' : 'failed' },
    shows: {
      terminal: [terminal],
      ...(chart68 && { chart68 }),
      ...(shell && { session84: shellTold(chat?.messages ?? [], { ...result, session: shell }) }),
    },
  }
}
