import { RELAY_CT65 } from '#relay/deployment'

type Headers = Record<string, string>

export function relayHeaders65(extra: Headers = {}): Headers {
  return { 'X-Vexora-Client': RELAY_CT65, 'X-Vexora-Human': '1', ...extra }
}

/** The nodes admit nothing else on the routes of the backup, from another origin. */
export function relaySyncHeaders65(extra: Headers = {}): Headers {
  return { 'X-Vexora-Client': RELAY_CT65, ...extra }
}
