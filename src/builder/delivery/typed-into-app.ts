import { isOnlyHere } from '#builder/delivery/only-here'
import { openChat } from '#core/state'
import { RELAY_CT65 } from '#relay/deployment'
import { proofOfLink } from '#rules/wire/own-link'

/** Whoever has filled in an app beside its chat finds that there too when the link below it opens a tab. */
function takeAlong({ target }: Event): void {
  const link = (target as Element | null)?.closest?.<HTMLAnchorElement>('#messages a[href*="/relay/pages/"]')
  const { hosted75, pageStore = [] } = (link && openChat()?.buildJob) ?? {}
  if (!link || pageStore.length === 0 || !isOnlyHere(link.href)) return
  // At an address out of a file may lie somebody else's page.
  if (hosted75?.ofFile || ![hosted75?.workerUrl, hosted75?.nodeUrl].includes(link.href)) return
  const page = link.href
  link.search = `?from=${proofOfLink(RELAY_CT65, page.split('/').pop()!)}`
  link.hash = `#vexora-entered=${encodeURIComponent(JSON.stringify(pageStore))}`
  // An address that is copied later leads to the page alone.
  const { href } = link
  setTimeout(() => {
    if (link.href === href) link.href = page
  })
}

for (const press of ['click', 'auxclick']) document.addEventListener(press, takeAlong, true)
