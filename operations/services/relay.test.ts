/*
 * Checks that `Relay` has exactly the expected names, and that its address and token are read when
 * they are asked for.
 */
import { expect, test } from 'vitest'
import { Relay } from '#operations/services/relay'
import { useDeployment } from '#relay/deployment'

/**
 * The list is complete: a name added to `Relay` or taken from it fails the test until it is
 * changed here too.
 */
const names = `RELAY65 RELAY_CT65 relayHeaders65 relaySyncHeaders65 withTimeout state nodeBase76 probeNodes76 loadNodes76
  noteNodeDown76 relayBases76 setNodeOverride129 getNodeOverride129 relayUrl76 execNode76 execBase76 sessionNode84
  execNodeFresh24 relayFetch76 nodeFetch76 deepseekFetch76 fetchPreview159 pubApiKeysCreate162 pubApiKeysList162
  pubApiKeysRevoke162 ApiSdk164 doctor164 createFetchDeduper164`

test('others find the transport by these names, and its address once it is known', () => {
  expect(Object.keys(Relay).sort()).toEqual(names.split(/\s+/).sort())
  // Set after `Relay` was built, so a value copied at load would be out of date here.
  useDeployment({ relay: 'https://relay.example', token: 'one', origin: '', liveView: '' })
  expect([Relay.RELAY65, Relay.RELAY_CT65]).toEqual(['https://relay.example', 'one'])
})
