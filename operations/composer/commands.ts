/*
 * Resolves typed aliases and subcommands against lists the caller passes in, and turns other
 * command requests into payloads for a named adapter. The two resolvers answer at once from their
 * input and reach no adapter. The rows go through `read`, which gives back either the payload or a
 * refusal such as `invalid` or `tooLong`; a refused input does not reach the adapter. Payloads
 * carry fixed terms such as `execute: false`, written here and not taken from the input.
 */
import {
  call,
  check,
  clean,
  commandName,
  entire,
  invalid,
  isTooLong,
  type Operation,
  type Result,
  ready,
  refuse,
  row,
  tooLong,
} from '#operations/composer/frame'
import { textFrom } from '#operations/kit/read'
import { ApiSdk164 } from '#operations/services/client'
import { isPlainRecord, listOf, recordOf } from '#rules/record'

/** One step only: an alias of an alias is none. */
export function resolveCommandAliasesR10(given?: unknown): Result {
  const { alias: told, aliases } = recordOf(given)
  // Lowered before the lookup, so 'GP' finds the key `gp`, while a key written `GP` is matched by
  // no entry.
  const alias = clean(told, 80).toLowerCase()
  if (!alias || !isPlainRecord(aliases)) return invalid('An alias and explicit alias map are required.')
  // Own keys only: 'constructor' with an empty map would otherwise find what each object inherits.
  // A value that `commandName` turns into an empty string ends as alias-not-found too.
  const command = Object.hasOwn(aliases, alias) ? commandName(aliases[alias]) : ''
  return command
    ? ready('alias-resolved', { alias, command })
    : refuse('alias-not-found', 'No approved command alias matches this entry.')
}

export function resolveCommandSubcommandsR10(given?: unknown): Result {
  const input = recordOf(given)
  const command = commandName(input.command)
  const asked = clean(input.subcommand, 80).toLowerCase()
  if (!command || !asked) return invalid('A command and subcommand are required.')
  // The cut comes before the search, so a match in place 101 is not found.
  const known = listOf(input.subcommands).slice(0, 100).map(recordOf)
  // The first match wins when a name is listed twice. 'Push' was lowered to 'push' above and so
  // meets `{ name: 'push', action: 1 }`; that entry's `action` is handed back as the caller listed
  // it.
  const found = known.find(({ name }) => commandName(name) === asked)
  return found
    ? ready('subcommand-resolved', { command, subcommand: asked, action: found.action, execute: false })
    : refuse('subcommand-not-found', 'The subcommand is not in the approved list.')
}

/** A command is built, shown and reviewed; none of these runs it. */
const builder = (adapter: string, note: string, more: (input: Record<string, unknown>) => object = () => ({})) =>
  row({ adapter, note, read: (input) => ({ query: clean(input.query), ...more(input), execute: false }) })

const findVaultPublicApiCommandsR10: Operation = async (given, adapters) => {
  // Of the input only the query is read; a caller cannot switch the two sources or `execute`.
  const search = { query: clean(recordOf(given).query), includeVault: true, includePublicApi: true, execute: false }
  const marker = check('the API command catalogue and the vault service registry')
  return call(adapters, 'findVaultPublicApiCommands', search, marker, { extra: { apiSdk: ApiSdk164 } })
}

/**
 * Each row ties a public name to an adapter name by a plain string. In this table the two differ
 * just by the ending R10, so renaming one means renaming the other.
 */
export const commands = {
  parseAddressBarCommandR10: row({
    adapter: 'parseAddressBarCommand',
    note: 'the command grammar',
    read: ({ text }) => ({ text: clean(text, 1000), source: 'address-bar' }),
  }),
  buildPackageManagerCommandR10: builder(
    'buildPackageManagerCommand',
    'the package command catalogue and the execution gate',
    ({ projectId }) => ({ projectId: clean(projectId, 128) }),
  ),
  buildDocsCommandR10: builder('buildDocsCommand', 'the documentation command grammar and its destination'),
  buildSocialCommandR10: builder('buildSocialCommand', 'the social command catalogue and the connected accounts'),
  buildGoogleServiceCommandR10: builder('buildGoogleServiceCommand', 'the service command catalogue', () => ({
    credentialsIncluded: false,
  })),
  buildAiServiceCommandR10: builder('buildAiServiceCommand', 'the service command catalogue', () => ({
    idsOpaque: true,
  })),
  buildDefaultFallbackSearchR10: row({
    adapter: 'buildDefaultFallbackSearch',
    note: 'the default search engine',
    read: ({ query, engineId }) => ({
      query: clean(query, 1000),
      engineId: clean(engineId, 100),
      openOnlyAfterUserAction: true,
    }),
  }),
  resolveCommandAliasesR10,
  resolveCommandSubcommandsR10,
  manageUserDefinedCommandsR10: row({
    adapter: 'manageUserDefinedCommands',
    note: 'the user command store, its schema and the approval screen',
    whole: true,
    // The name is checked before anything is sent. `definition` goes on as given, and `enabled`
    // must be exactly true: 1 or 'true' gives false.
    read: ({ action, name, definition, enabled }) =>
      commandName(name)
        ? {
            action: clean(action, 24),
            name: commandName(name),
            definition,
            enabled: enabled === true,
            requireReview: true,
            execute: false,
          }
        : invalid('A valid command name is required.'),
  }),
  manageDefaultSearchEngineR10: row({
    adapter: 'manageDefaultSearchEngine',
    note: 'the settings store and the list of allowed engines',
    read: ({ action, engineId }) => ({
      action: clean(action, 24),
      engineId: clean(engineId, 100),
      requireKnownEngine: true,
    }),
  }),
  prepareCliModeCommandR10: row({
    adapter: 'prepareCliModeCommand',
    note: 'the terminal run control and the command schema',
    whole: true,
    read: ({ command: told }) => {
      // Trimmed before it is measured, so outer blanks do not count: 4000 characters pass and 4001
      // are refused. A command of blanks alone becomes empty and is refused below.
      const command = textFrom(told).trim()
      // Half a command would be another one.
      if (command.length > 4000) return tooLong()
      const terms = { mode: 'plan-only', execute: false, requireApprovalBeforeExecution: true }
      return command ? { command, ...terms } : invalid('A CLI command is required.')
    },
  }),
  optimiseComposerPromptR10: row({
    adapter: 'optimiseComposerPrompt',
    note: 'the optimiser and the screen on which its result is reviewed',
    whole: true,
    read: ({ draft }) => {
      // Measured before anything else, so a long draft is refused and not shortened; an optimiser
      // given part of a draft would hand back a replacement lacking the rest.
      if (isTooLong(draft)) return tooLong()
      const terms = { preserveUserIntent: true, doNotSend: true, replaceOnlyAfterUserApproval: true }
      return entire(draft) ? { draft: textFrom(draft), ...terms } : invalid('A prompt draft is required.')
    },
  }),
  findVaultPublicApiCommandsR10,
}
