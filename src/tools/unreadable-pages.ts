import { hostOf } from '#render/links'
import type { PageState } from '#rules/pages/page-state'
import { withoutAddresses } from '#rules/pages/urls'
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

/** What the user is told of a link that confirms, books or ends something, as soon as somebody looks at it. */
export function leaveClosed(url: string, question: string, heard: string) {
  const says = toolsSays(heard)
  const label = says('closed.open')
  const order = { intent: 'url_read', url, mayAct: true, what_user_wants: question, requirements: [] }
  const told = says('closed.told', { site: hostOf(url) })
  // An address alone asks nothing beyond it.
  const isAsked = /\p{L}/u.test(withoutAddresses(question))
  const text = `[NOT OPENED] ${url}`
  return {
    handled: false,
    told,
    offers: [{ label, text: label, said: question, order }],
    ...(isAsked && {
      findings: { text, sources: [], steps: [] },
      note: `[The user reads this above your answer: “${told}” Say in a few words what you can tell from the address and the question alone, and never what the page says.]`,
    }),
  }
}
