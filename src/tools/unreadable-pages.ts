import type { PageState } from '#rules/pages/page-state'
import { toolsSays } from '#tools/says'
import type { PageRead } from '#tools/search/read-page'

const reasons: Readonly<Record<PageState, string>> = {
  ok: 'nothing readable came back',
  blocked: 'its site refuses everybody but people',
  error_page: 'there is no such page, or its site has a fault',
  login_wall: 'it can only be read after signing in',
  consent_wall: 'nothing readable came back',
  loading_shell: 'nothing readable came back',
  empty: 'nothing readable came back',
  too_large: 'it is too large',
  own: 'it belongs to this app itself',
  wrong_product: 'it shows another product',
}

function reasonOf({ state, error, via }: PageRead): string {
  if (error === 'dns resolution failed') return 'there is no site at this address'
  // It was never asked.
  return via === 'gate' ? 'it lies in a private network' : reasons[state]
}

/** What the user is told of pages that could not be read. A model would make up what they say. */
export function tellUnread(pages: readonly { name: string; read: PageRead }[], heard: string): string {
  const says = toolsSays(heard)
  const lines = pages.map(({ name, read }) => `I couldn’t read ${name}: ${reasonOf(read)}.`)
  return [...lines, 'Check the address, or paste the text here.'].map((line) => says.retell('unread', line)).join(' ')
}
