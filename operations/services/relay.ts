import { ApiSdk164 } from '#operations/services/client'
import { createFetchDeduper164 } from '#operations/services/client/deduper'
import { relayDoctor164 } from '#operations/services/client/doctor'
import { RELAY_CT65, RELAY65 } from '#relay/deployment'
import * as nodes from '#relay/nodes'
import { fetchPreview159 } from '#relay/preview'
import { pubApiKeysCreate162, pubApiKeysList162, pubApiKeysRevoke162 } from '#relay/public-keys'
import {
  deepseekFetch76,
  nodeFetch76,
  relayFetch76,
  relayHeaders65,
  relaySyncHeaders65,
  withTimeout,
} from '#relay/request'

const relay = {
  // Known only once the site's settings have come.
  get RELAY65(): string {
    return RELAY65
  },
  get RELAY_CT65(): string {
    return RELAY_CT65
  },
  ...nodes,
  relayHeaders65,
  relaySyncHeaders65,
  withTimeout,
  relayFetch76,
  nodeFetch76,
  deepseekFetch76,
  fetchPreview159,
  pubApiKeysCreate162,
  pubApiKeysList162,
  pubApiKeysRevoke162,
  ApiSdk164,
  doctor164: relayDoctor164,
  createFetchDeduper164,
}

/** The transport under its published names, for callers that know it by name alone. */
export const Relay: typeof relay = relay
