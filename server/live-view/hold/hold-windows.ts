interface KeptPage {
  vexoraIsShut?: boolean
  vexoraIsKept?: boolean
  /** Of a window: does what it was opened for. */
  vexoraGoOn?: (() => void) | undefined
}

/** A form that was to open a window, and stays. */
export interface KeptForm extends HTMLFormElement {
  vexoraTarget?: string
}

/** Runs in the page: whether what has this target comes in a window of its own. */
export const opensWindow = ({ target }: { target: string }): boolean =>
  !/^(?:_self|_parent|_top)?$/.test(target) &&
  !Array.from(document.getElementsByTagName('iframe')).some(({ name }) => name === target)

/**
 * Runs in each page before its own scripts. In a window, a worker that another site has left here would answer before anybody could hold what it tells.
 * So the window stays empty until somebody does, and what couldn't speak to this page anyway comes in its place.
 */
export function holdWindows(isApart: typeof opensWindow): void {
  if (!('document' in globalThis)) return
  const page = globalThis as KeptPage
  const Address = URL
  const { open } = window
  const leadsElsewhere = (url: string | URL) => {
    try {
      const { protocol, host } = new Address(url, document.baseURI)
      return /^https?:$/.test(protocol) && host !== location.host
    } catch {
      return false
    }
  }
  const onceKept = (opened: Window & KeptPage, goOn: () => void) => {
    try {
      if (!opened.vexoraIsKept) opened.vexoraGoOn = goOn
      else goOn()
    } catch {
      // It was there before, with a page of another site.
      goOn()
    }
  }
  const goTo = (opened: Window, href: string) => {
    opened.location.href = href
  }
  const named = new Map<string, Window>()
  const openNamed: typeof open = (url, target = '_blank', features) => {
    const opened = open(url, target, features)
    if (opened && !target.startsWith('_')) named.set(target, opened)
    return opened
  }
  const openKept: typeof open = (url, target = '_blank', features) => {
    if (!page.vexoraIsKept || !url || !isApart({ target }) || !leadsElsewhere(url))
      return openNamed(url, target, features)
    if (/noopener|noreferrer/i.test(features ?? '')) return open(url, '_top')
    const opened = openNamed('', target, features)
    const { href } = new Address(url, document.baseURI)
    if (opened) onceKept(opened, () => goTo(opened, href))
    return opened
  }
  window.open = openKept
  // With three words it opens a window, too.
  const { open: openDocument } = Document.prototype as { open(...given: string[]): Document }
  Object.assign(Document.prototype, {
    open(this: Document, ...given: string[]) {
      return given.length > 2 ? window.open(...given) : openDocument.apply(this, given)
    },
  })

  const keepLink = (event: Event) => {
    const link = event.composedPath().find((one) => one instanceof HTMLAnchorElement)
    if (!page.vexoraIsKept || !link || !isApart(link) || !leadsElsewhere(link.href)) return
    const { target, rel, href } = link
    link.target = '_top'
    if (/noopener|noreferrer/i.test(rel) || (target === '_blank' && !/opener/i.test(rel))) return
    // The page may do something else with that press.
    const follow = (later: Event) => {
      if (later !== event) return
      link.target = target
      if (later.defaultPrevented) return
      later.preventDefault()
      openKept(href, target)
    }
    addEventListener('click', follow, { once: true })
  }
  addEventListener('click', keepLink, true)

  const { submit } = HTMLFormElement.prototype
  HTMLFormElement.prototype.submit = function () {
    const { target } = this
    const opened = page.vexoraIsKept && target !== '_blank' && isApart(this) ? open('', target) : null
    if (!opened) return submit.call(this)
    onceKept(opened, () => sendApart(() => submit.call(this)))
  }
  /** In a window that is held already, it may go there. */
  const sendApart = (send: () => void) => {
    const isShut = page.vexoraIsShut ?? false
    page.vexoraIsShut = false
    send()
    page.vexoraIsShut = isShut
  }

  /** The page has heard already that this is sent. */
  let sentAnew: HTMLFormElement | undefined
  /** Many a page opens the window of a payment only as its form is sent there. */
  const keepForm = (event: SubmitEvent) => {
    const form = event.target as KeptForm
    if (form === sentAnew) return event.stopImmediatePropagation()
    const { vexoraTarget: target = '' } = form
    const follow = (later: Event) => {
      const opened = named.get(target)
      if (later !== event || !opened || opened.closed) return
      form.target = target
      if (!page.vexoraIsKept || later.defaultPrevented) return
      later.preventDefault()
      const send = () => {
        sentAnew = form
        sendApart(() => form.requestSubmit(event.submitter))
        sentAnew = undefined
      }
      // Nothing is sent a second time while the page still hears of the first.
      onceKept(opened, () => void setTimeout(send))
    }
    addEventListener('submit', follow, { once: true })
  }
  addEventListener('submit', keepForm, true)
}

export function keepPage(isKept: boolean): void {
  const page = globalThis as KeptPage
  const { vexoraGoOn: goOn } = page
  Object.assign(page, { vexoraIsKept: isKept, vexoraGoOn: undefined })
  goOn?.()
}
