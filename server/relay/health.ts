/*
 * Answers GET /health with what this relay can do, drawn from its settings, model legs, speech
 * server and commands. The configured providers and outside services are picked out once, at
 * registration; legs, speech and commands are asked again for each request.
 */
import { outsideServices } from '#rules/wire/outside'
import type { RelayHealth } from '#rules/wire/relay-routes'
import { providerNames } from '../connectors/providers'
import type { Capability } from './ground'
import { LOCAL, relayLegs } from './models/model-addresses'
import { isAtHome } from './models/tools-in-words'
import { longestCommand } from './work/commands'

export const health: Capability = (relay, { models, settings, commands, ears }) => {
  const { deepseek, openai, anthropic } = settings.providers
  // LOCAL comes after the spread, so it stays true even where no such leg exists.
  const providers = () => ({
    ...Object.fromEntries(relayLegs.map(({ leg }) => [leg, models.legs.some(({ id }) => id === leg)] as const)),
    [LOCAL]: true,
    keyed: models.legs.some((leg) => leg.id === LOCAL && !isAtHome(leg)),
    deepseek: deepseek !== undefined,
    deepseekFiles: deepseek?.takesFiles === true,
    openai: openai !== undefined,
    anthropic: anthropic !== undefined,
    transcribe: ears.now() !== null,
    ownTranscribe: ears.now()?.isSet === true,
    ownSpeech: settings.speech !== null,
  })
  // Tells only whether a name is present, not its value; a key holding undefined still counts.
  const outside = Object.fromEntries(Object.keys(outsideServices).map((name) => [name, name in settings.outside]))
  // No word on capacity or retention: those are promises of services that this relay knows nothing of.
  relay.get('/health', async (context) => {
    const { mode, reason } = await commands.ready()
    // Without testSignIn, startSignIn refuses providers that have no client, so only those with
    // one are listed.
    return context.json({
      ok: true,
      backgroundJobs: true,
      sessions: { enabled: !reason, reason, sandbox: mode === 'sandbox', longest: longestCommand },
      providers: providers(),
      signIns: settings.testSignIn ? providerNames : Object.keys(settings.clients),
      capacity: {},
      retention: {},
      outside,
    } satisfies RelayHealth)
  })
}
