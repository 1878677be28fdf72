/*
 * Checks the requests of the terminal, saved-command and workspace-file operations and either
 * answers them directly or passes them to a named adapter. The functions written out here read the
 * loosely typed input first and may stop with an error, a question or a preview. What gets through
 * goes on, still raw, to a handler built by `row` or `storeRow`, whose `reads` table applies the
 * same readers again. The plainer operations are such handlers placed straight in the exported
 * object. No state is kept between calls, so confirmations, choices and restored settings have to
 * come with each request.
 */
import {
  id,
  invalid,
  isYes,
  mostContent,
  needs,
  noSecrets,
  present,
  type Result,
  ready,
  records,
  refuse,
  result,
  row,
  storeRow,
  text,
  textOr,
  tooLong,
  unapproved,
  upTo,
  upToIds,
} from '#operations/files/frame'
import { outputLinks } from '#operations/files/output-links'
import type { Adapters } from '#operations/kit/adapters'
import { relativePath } from '#operations/kit/files'
import type { Given } from '#operations/kit/read'
import { recordOf } from '#rules/record'
import { holdsSecret } from '#tools/guard/secrets'

const tabActions = ['list', 'open', 'close', 'rename', 'select']

/**
 * A tab without a usable id or label is named after its place, counted from one: the third becomes
 * `tab-3` and `Terminal 3`. Only a literal `true` makes a tab active, so the string 'true' does
 * not.
 */
const tabsFrom = (value: unknown) =>
  records(value, 30).map((tab, index) => ({
    id: id(tab.id) || `tab-${index + 1}`,
    label: text(tab.label, 80) || `Terminal ${index + 1}`,
    sessionId: id(tab.sessionId),
    active: tab.active === true,
  }))

/**
 * Reads the tabs with the same `tabsFrom` as the preview below, so both paths give them one shape.
 * Change the reader and both follow.
 */
const changeTabs = row({
  adapter: 'managePersistentTerminalTabs',
  reads: { chatId: id, action: textOr('list', 20), tabId: id, label: upTo(80), tabs: tabsFrom },
  fixed: { rehydrateIndependently: true },
  absent: 'The terminal tabs of the chat are not available.',
})

async function managePersistentTerminalTabsR15(
  given?: Given<'chatId' | 'action' | 'tabId' | 'label' | 'tabs'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const input = recordOf(given)
  const chatId = id(input.chatId)
  const action = textOr('list', 20)(input.action)
  if (!chatId || !tabActions.includes(action)) {
    return invalid('A chat id and a supported terminal-tab action are required.')
  }
  const tabs = tabsFrom(input.tabs)
  // A list request that brings its own tabs is answered from those tabs, without the adapter. A
  // list request with no tabs, and the other four actions, go to the adapter.
  return action === 'list' && tabs.length > 0
    ? ready({ chatId, tabs, rehydrateIndependently: true }, 'preview')
    : changeTabs(input, adapters)
}

const closeTab = row({
  adapter: 'closeTerminalTab',
  reads: { chatId: id, tabId: id, confirmed: isYes, running: isYes },
  absent: 'The terminal tabs of the chat are not available.',
})

/** What still runs is ended only after a question; "never ask again" counts when it was read from the settings. */
async function prepareTerminalCloseWithRunningProcessR15(
  given?: Given<'chatId' | 'tabId' | 'running' | 'confirmed' | 'dontAskAgain' | 'settingRestored'>,
  adapters?: Adapters | null,
): Promise<Result> {
  // The four flags are taken out here for the decisions below; `input` keeps the rest, of which
  // only the two ids are used.
  const { running, confirmed, dontAskAgain, settingRestored, ...input } = recordOf(given)
  const [chatId, tabId] = [id(input.chatId), id(input.tabId)]
  if (!chatId || !tabId) return invalid('A chat and terminal tab are required.')
  // The question is put only while nothing has settled it: a running process, no confirmation and
  // no saved preference. The flags are compared with `true` itself, so a truthy string such as
  // 'yes' does not skip it.
  if (running === true && confirmed !== true && dontAskAgain !== true) {
    const prompt = 'A process is still running. Close this terminal?'
    const question = { chatId, tabId, closeAllowed: false, persistDontAskAgain: false, prompt }
    return result(true, 'confirmation-required', question)
  }
  // A request with `dontAskAgain` gets past the question above, so this test must stand before the
  // close. Without `settingRestored`, the caller's flag alone would be enough to silence the
  // question.
  if (running === true && dontAskAgain === true && settingRestored !== true) {
    const reason =
      'The saved close preference must be read from the configuration layer before it can suppress confirmation.'
    return refuse('NEEDS-BUILDER-CHECK', reason)
  }
  // Passes `given` and not `input`, because `closeTab` also reads `confirmed` and `running`, which
  // were split off above.
  return closeTab(given, adapters)
}

const launchModes = ['new-tab', 'split-pane', 'new-tab-with-splits', 'sequential']
/**
 * Shared by scripts and shortcuts, both as the bound for reading a list and as the limit above
 * which a request is refused.
 */
const mostSaved = 100
const tooMany = 'There are too many saved commands.'

/** What runs later, and where, is what was saved: nothing of it is cut or masked. */
const wholeText = (value: unknown): string => text(value, Number.POSITIVE_INFINITY)

/**
 * Gives the message for the first fault, or null. Lengths are tested first, so an overlong command
 * is refused before the search for secrets begins. A command of exactly `most` characters still
 * passes.
 */
function faultOf(commands: readonly string[], most: number, directory: string, mostOfDirectory: number): string | null {
  if (directory.length > mostOfDirectory || commands.some((command) => command.length > most)) return tooLong
  return commands.some(holdsSecret) ? noSecrets : null
}

/**
 * Reads without a limit on number or length, so that the checks in the caller see the real sizes
 * and can refuse them. A limit here would shorten a command without a word. Empty commands are
 * dropped.
 */
const commandsOf = (script: Record<string, unknown>): string[] =>
  present(script.commands, Number.POSITIVE_INFINITY).map(wholeText).filter(Boolean)

/**
 * A missing id is filled from the place in the list, as in `script-2` for the second entry, and an
 * unknown launch mode becomes 'new-tab'. Name and commands get no substitute, since the caller
 * refuses a script that lacks them.
 */
const scriptsFrom = (value: unknown) =>
  records(value, mostSaved).map((script, index) => ({
    id: id(script.id) || `script-${index + 1}`,
    name: text(script.name, 100),
    commands: commandsOf(script),
    directory: wholeText(script.directory),
    launchMode: launchModes.find((mode) => mode === text(script.launchMode, 30)) ?? 'new-tab',
  }))

const changeScripts = storeRow({
  adapter: 'manageSavedTerminalScripts',
  reads: { action: upTo(20), scripts: scriptsFrom, scriptId: id, confirmed: isYes, importFromAgent: isYes },
  whole: ['scripts'],
  absent: 'The store of terminal scripts is not available.',
})

async function manageSavedTerminalScriptsR15(
  given?: Given<'action' | 'scripts' | 'scriptId' | 'confirmed' | 'importFromAgent'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const input = recordOf(given)
  // Counted on the raw list, because `scriptsFrom` reads with the same bound of 100. Counting its
  // output instead could not reveal that a longer list had been sent.
  if (present(input.scripts).length > mostSaved) return invalid(tooMany)
  const scripts = scriptsFrom(input.scripts)
  // An empty list passes, since `every` holds for no entries. A run request that names only a
  // `scriptId` can therefore go on to the store.
  if (!scripts.every(({ name, commands }) => name && commands.length > 0)) {
    return invalid('Each saved script needs a name and at least one command.')
  }
  if (scripts.some(({ commands }) => commands.length > 30)) return invalid(tooLong)
  // The first script with a fault decides the message. Commands may have 2000 characters here and
  // directories 500, more than a shortcut is allowed.
  const fault = scripts.map(({ commands, directory }) => faultOf(commands, 2000, directory, 500)).find(Boolean)
  if (fault) return invalid(fault)
  const action = text(input.action, 20)
  // Comes after the checks, so a preview is refused for the same faults as a saved change.
  if (action === 'list') return ready({ scripts }, 'preview')
  // Only running needs a confirmation at this point; the other actions go to the store handler,
  // which is also given `confirmed` to read.
  if (action === 'run' && input.confirmed !== true) {
    return unapproved('Running a saved script requires confirmation.')
  }
  return changeScripts(input, adapters)
}

/**
 * An entry without a name or a command is left out, whereas a saved script in that state makes the
 * whole request invalid. The id gets no substitute either.
 */
const shortcutsFrom = (value: unknown) =>
  records(value, mostSaved)
    .map((shortcut) => ({
      id: id(shortcut.id),
      name: text(shortcut.name, 80),
      command: wholeText(shortcut.command),
      directory: wholeText(shortcut.directory),
    }))
    .filter(({ name, command }) => name && command)

const changeShortcuts = storeRow({
  adapter: 'manageTerminalCommandShortcuts',
  reads: { action: upTo(20), shortcuts: shortcutsFrom, id },
  whole: ['shortcuts'],
  absent: 'The store of command shortcuts is not available.',
})

function manageSavedTerminalCommandShortcutsR15(
  given?: Given<'action' | 'shortcuts' | 'id'>,
  adapters?: Adapters | null,
): Result | Promise<Result> {
  const input = recordOf(given)
  if (present(input.shortcuts).length > mostSaved) return invalid(tooMany)
  const shortcuts = shortcutsFrom(input.shortcuts)
  // `faultOf` expects a list, so the single command is wrapped in one.
  const fault = shortcuts.map(({ command, directory }) => faultOf([command], 1000, directory, 300)).find(Boolean)
  if (fault) return invalid(fault)
  // The action that answers without the store is called 'preview' here, not 'list' as for the
  // scripts.
  return text(input.action, 20) === 'preview' ? ready({ shortcuts }, 'preview') : changeShortcuts(input, adapters)
}

const writeFile = storeRow({
  adapter: 'editWorkspaceFile',
  reads: {
    workspaceId: id,
    path: relativePath,
    // Handed on untouched, since trimming or cutting would alter the file. The function below has
    // already made sure that it is a string of no more than `mostContent` characters.
    content: (value) => value,
    expectedRevision: upTo(180),
    choice: upTo(30),
  },
  whole: ['content'],
  fixed: { pauseAutoSaveOnConflict: true },
  absent: 'The files of the workspace are not available.',
})
const choices = ['keep-editing', 'reload-from-disk', 'overwrite']

/** A file that somebody else has changed meanwhile is written only as the user then chooses. */
async function editWorkspaceFileWithConflictCheckR15(
  given?: Given<'workspaceId' | 'path' | 'content' | 'externalChanged' | 'choice' | 'expectedRevision'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const input = recordOf(given)
  const { content } = input
  const path = relativePath(input.path)
  // Content is tested by type and not by truth, so an empty string is accepted and a file can be
  // emptied.
  if (!id(input.workspaceId) || !path || typeof content !== 'string' || content.length > mostContent) {
    return invalid('A workspace id, safe relative path and bounded file content are required.')
  }
  // The conflict stays open until one of the three choices arrives. An external change with no
  // choice, or an unknown one, returns the list of choices and writes nothing; with 'overwrite'
  // the request goes on to the adapter.
  const isOpen = input.externalChanged === true && !choices.includes(text(input.choice, 30))
  return isOpen ? ready({ path, choices, autoSavePaused: true }, 'conflict') : writeFile(input, adapters)
}

/**
 * Only describes the error state for a pane and calls no adapter. An unusable pane id becomes null
 * instead of failing, so there is still something to show.
 */
function buildWorkspacePaneErrorBoundaryR15(input?: Given<'paneId'>) {
  return ready(
    {
      paneId: id(recordOf(input).paneId) || null,
      state: 'error',
      title: 'This pane hit an error',
      actions: ['retry', 'close'],
      closeRemovesSavedLayoutEntry: true,
      retryRequiresAdapter: true,
    },
    'boundary-ready',
  )
}

export const terminals = {
  managePersistentTerminalTabsR15,
  prepareTerminalCloseWithRunningProcessR15,
  manageSavedTerminalScriptsR15,
  manageSavedTerminalCommandShortcutsR15,
  editWorkspaceFileWithConflictCheckR15,
  buildWorkspacePaneErrorBoundaryR15,

  // The output is limited to 50,000 characters before links are looked for. Links are only
  // reported, and `dispatch` tells the caller that opening one takes an adapter.
  parseTerminalOutputLinksR15: (input?: Given<'output'>) =>
    ready({ links: outputLinks(text(recordOf(input).output, 50_000)), dispatch: 'adapter-required' }, 'parsed'),

  toggleChatTerminalSessionR15: row({
    adapter: 'toggleChatTerminalSession',
    reads: { chatId: id, mode: (value) => ['chat', 'terminal'].find((mode) => mode === text(value, 20)) },
    needs: [needs(['chatId', 'mode'], 'A chat id and either chat or terminal mode are required.')],
    fixed: { preserveContext: true },
    absent: 'The terminal of the chat is not available.',
  }),

  buildBackgroundTerminalsPanelR15: row({
    adapter: 'listBackgroundTerminals',
    reads: { filter: upTo(40), workspaceId: id },
    absent: 'The list of background terminals is not available.',
  }),

  buildWorkspaceFileExplorerR15: row({
    adapter: 'listWorkspaceFiles',
    reads: { workspaceId: id, includeHidden: isYes, query: upTo(300) },
    needs: [needs(['workspaceId'], 'A workspace id is required.')],
    fixed: { includeChangedMarks: true, gitDecorations: false },
    absent: 'The files of the workspace are not available.',
  }),

  searchOpenWorkspaceFilesR15: row({
    adapter: 'searchOpenWorkspaceFiles',
    reads: { query: upTo(1000), workspaceIds: upToIds(100) },
    needs: [needs(['query'], 'Enter a file-search query.')],
    fixed: { maxResults: 100 },
    absent: 'The search in open workspaces is not available.',
  }),
}
