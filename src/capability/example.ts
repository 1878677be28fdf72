import '#capability/offers'
import { call } from '#tools/dispatch'

/** Your part: whatever touches the world. Here, a shelf that a page keeps for its readers. */
const shelf = new Map<string, unknown>()
const adapters = {
  managePublishedPageStorage: async (request: { action: string; key: string; value?: unknown }) => {
    if (request.action === 'set') shelf.set(request.key, request.value)
    return { ok: true, data: shelf.get(request.key) ?? null }
  },
}

export async function rememberColour(colour: string): Promise<string> {
  const place = { pageId: 'garden', scope: 'shared', key: 'colour' }
  const answer = await call(
    'r15',
    'managePublishedPageStorageR15',
    { ...place, action: 'set', value: colour },
    adapters,
  )
  // `ok` says whether it was done; `reason` is a sentence for the user.
  return answer.ok ? `The garden is ${answer.data}.` : answer.reason
}
