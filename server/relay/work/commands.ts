/*
 * Runs single commands through `/exec` and keeps shells open under `/api/sessions`. Both ways of
 * starting something ask `refusal` first, and a limited reach is turned down unless there is a
 * sandbox. A shell gets the folder that `folderOf` picks for the chat and the asker, and `opened`
 * remembers it. The routes for input, files, output and stopping find their shell through
 * `shellOf`, which works out that folder again and treats the shell as gone if it has changed.
 */
import type { Context } from 'hono'
import { isRecord } from '#rules/record'
import { readReach } from '#rules/safety/reach'
import type { CommandAnswer, ShellOutput } from '#rules/wire/relay-routes'
import { isAtHome } from '../../entry'
import { keepTable } from '../../tables'
import { askerOf } from '../devices/asker'
import type { Capability } from '../ground'
import { readJson } from '../read-json'

/** Scripts go along in it. */
export const longestCommand = 200_000
/**
 * Both the longest time and the one taken when none is given.
 */
const longestRun = 15_000

/** Commands once, and shells that stay. What may be run is judged by the page; here it is held where it does no harm. */
export const commands: Capability = (relay, { commands, settings, store }) => {
  keepTable(store, 'chatFolders', [
    `create table if not exists chatFolders (
      chat text primary key,
      install text not null,
      user text not null
    ) without rowid`,
  ])
  // The first install to name a chat keeps it. A conflict renews the user for that same install
  // only; from any other it changes nothing.
  const note = store.prepare(
    `insert into chatFolders (chat, install, user) values (@chat, @install, @user)
     on conflict do update set user = excluded.user where install = excluded.install`,
  )
  // An empty user matches nobody, or else all installs without a user would share their chats.
  const isMine = store.prepare(
    "select 1 from chatFolders where chat = @chat and (install = @install or (user <> '' and user = @user))",
  )
  /** The id of a chat is known to whoever has ever seen it, and its files are for the user alone. */
  const folderOf = (context: Context, chat: string): string => {
    // Noting comes before asking, so a new chat belongs to whoever names it first. If A has 'c1',
    // an install B of another user gets 'c1', a line break and 'B': a folder of its own instead of
    // an error.
    const asker = { chat, ...askerOf(context) }
    note.run(asker)
    return isMine.get(asker) ? chat : `${chat}\n${asker.install}`
  }

  // Keyed by the shell itself and not by its id, so an entry can't pass to a later shell with the
  // same id, and it doesn't keep an ended one in memory.
  const opened = new WeakMap<object, { chatId: string; own: string }>()

  /** Without a sandbox a command may do what the user of this server may, so nobody else on the network gives one. */
  const refusal = async (context: Context) => {
    const { mode, reason } = await commands.ready()
    const isStranger = mode === 'host' && !isAtHome(context, settings)
    return isStranger ? 'Commands run without a sandbox here, so only on the computer itself.' : reason
  }

  relay.post('/exec', async (context) => {
    const refused = await refusal(context)
    if (refused) return context.json({ ok: false, error: 'exec disabled', reason: refused })
    const { command, timeoutMs, reach } = await bodyOf(context)
    if (!isCommand(command)) return context.json({ ok: false, error: 'A command is sent as {command}.' }, 400)
    // Without a usable number it is 15000; 200 becomes 1000, and 60000 becomes 15000.
    const time = Math.min(Math.max(Number(timeoutMs) || longestRun, 1000), longestRun)
    const { runOnce, mode } = await commands.ready()
    // A limit that can't be held is refused rather than ignored, since the command would run
    // without it.
    if (reach && mode !== 'sandbox') return context.json(unlimited)
    // The signal of the request goes along, so that the run can learn that the caller has gone.
    const ran = await runOnce(command, time, readReach(reach), context.req.raw.signal)
    const { output, exitCode, timedOut, reached } = ran
    const ok = exitCode === 0 && !timedOut
    return context.json({ ok, stdout: output, stderr: '', exitCode, timedOut, reached } satisfies CommandAnswer)
  })

  relay.post('/api/sessions/start', async (context) => {
    const refused = await refusal(context)
    if (refused) return context.json({ ok: false, error: 'sessions_unavailable', reason: refused })
    const { sessionId, chatId, cwd, env, reach } = await bodyOf(context)
    // The id is chosen by the caller, so its form is checked: `sess_` and then 8 to 64 word
    // characters.
    if (typeof sessionId !== 'string' || !/^sess_\w{8,64}$/.test(sessionId) || typeof chatId !== 'string' || !chatId) {
      return context.json({ ok: false, error: 'A shell is started as {sessionId, chatId, cwd, env}.' }, 400)
    }
    const { start, get, mode } = await commands.ready()
    if (reach && mode !== 'sandbox') return context.json(unlimited)
    // Nothing is awaited between this check and `start`, so two requests with the same id can't
    // both get past it.
    if (get(sessionId)) return context.json({ ok: false, error: 'There is such a shell.' }, 409)
    const place = { cwd: typeof cwd === 'string' ? cwd : '', env: textsOf(env), reach: readReach(reach) }
    const own = folderOf(context, chatId)
    const shell = start(sessionId, own, place)
    // Entered before waiting for `ready`, because `shellOf` finds only shells that stand in here.
    if (shell) opened.set(shell, { chatId, own })
    if (!shell) return context.json({ ok: false, error: 'Too many shells are open on this server.' }, 429)
    await shell.ready()
    const { exited, cwd: folder } = shell.read(0)
    return context.json(exited ? { ok: false, error: 'The shell ended at once.' } : { ok: true, cwd: folder })
  })

  relay.post('/api/sessions/forget', async (context) => {
    const { chatId } = await bodyOf(context)
    // Goes through `folderOf` too, so whoever names the chat of somebody else reaches only a
    // folder of their own.
    if (typeof chatId === 'string' && chatId) (await commands.ready()).forget(folderOf(context, chatId))
    return context.json({ ok: true })
  })

  /** A device that was unpaired since has another folder, and would go on to read in this one. */
  const shellOf = async (context: Context) => {
    // A shell that is unknown and one that belongs to another folder both give undefined, so the
    // caller can't tell them apart.
    const shell = (await commands.ready()).get(context.req.param('id') ?? '')
    const place = shell && opened.get(shell)
    return place && folderOf(context, place.chatId) === place.own ? shell : undefined
  }
  const gone = { ok: false, error: 'nosession' }

  relay.post('/api/sessions/:id/input', async (context) => {
    const shell = await shellOf(context)
    if (!shell || shell.read(0).exited) return context.json(gone)
    const { data, typed, reach } = await bodyOf(context)
    if (!isCommand(data)) return context.json({ ok: false, error: 'Input is sent as {data}.' }, 400)
    const limits = readReach(reach)
    // The new limits have to be in place before the input reaches the shell, as it may start
    // something at once.
    if (limits && !(await commands.ready()).limit(context.req.param('id'), limits)) return context.json(gone)
    // Ctrl-C and what a program has asked for go to the program; everything else is a command.
    if (typed === true || data === '\x03') shell.type(data)
    else shell.run(data.replace(/\n$/, ''))
    return context.json({ ok: true })
  })

  relay.post('/api/sessions/:id/files', async (context) => {
    const shell = await shellOf(context)
    if (!shell || shell.read(0).exited) return context.json(gone)
    const { name, b64 } = await bodyOf(context)
    // One plain name of at most 201 characters, without a slash and not starting with a dot:
    // 'a.txt' passes, '.profile' and 'a/b' don't.
    const isFile = typeof name === 'string' && /^[^./\0][^/\0]{0,200}$/.test(name) && typeof b64 === 'string'
    if (!isFile) return context.json({ ok: false, error: 'A file is sent as {name, b64}.' }, 400)
    shell.put(name, b64)
    return context.json({ ok: true })
  })

  relay.get('/api/sessions/:id/output', async (context) => {
    const shell = await shellOf(context)
    // A missing or unreadable `since` becomes 0, so the output is read from its start.
    const since = Number(context.req.query('since')) || 0
    await shell?.news(since)
    return context.json(shell ? ({ ok: true, ...shell.read(since) } satisfies ShellOutput) : gone)
  })

  relay.post('/api/sessions/:id/stop', async (context) => {
    const shell = await shellOf(context)
    shell?.stop()
    return context.json({ ok: true })
  })
}

/** Only a sandbox has a door that can be watched. */
const unlimited = {
  ok: false,
  error: 'exec disabled',
  reason: 'Without a sandbox, only commands of the user run here.',
}

/**
 * Anything but an object becomes an empty one, so the routes can take fields out of it and reject
 * them one by one.
 */
async function bodyOf(context: Context): Promise<Record<string, unknown>> {
  const body = await readJson(context)
  return isRecord(body) ? body : {}
}

/**
 * Also used for what is typed into a shell, so the same limit holds there and empty input is
 * refused.
 */
function isCommand(value: unknown): value is string {
  return typeof value === 'string' && value !== '' && value.length <= longestCommand
}

/**
 * Entries that don't fit are dropped without an error: 'LANG' passes, while '1A', 'A-B' and values
 * that aren't strings don't.
 */
function textsOf(value: unknown): Record<string, string> {
  const entries = isRecord(value) ? Object.entries(value) : []
  return Object.fromEntries(
    entries.filter((entry): entry is [string, string] => /^[a-z_]\w*$/i.test(entry[0]) && typeof entry[1] === 'string'),
  )
}
