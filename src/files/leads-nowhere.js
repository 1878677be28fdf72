// Around a page that is opened from a disk stands nobody who asks before it leads on, and an address can carry away what was entered there.
;(() => {
  const { hosts, links } = JSON.parse(document.currentScript.dataset.open)
  const [ask, open] = [window.confirm, window.open].map((method) => method.bind(window))
  const isOpen = ({ protocol, host, hostname, href }) =>
    // Another page of the same app, or what it has made. By "ms-word:", an office program would go anywhere.
    (!host && /^(?:file|blob|data|about|javascript|mailto|tel):$/.test(protocol)) ||
    host === location.host ||
    (links.includes(href) && navigator.userActivation?.isActive !== false) ||
    hosts.some((one) => (one.startsWith('*') ? hostname.endsWith(one.slice(1)) : hostname === one))
  const mayLead = (address) => {
    const url = new URL(address, document.baseURI)
    return isOpen(url) || ask(`Open this page?\n\n${url}`)
  }
  // What a browser is to load ahead is asked for at once, and it takes up such rules only after this.
  const withoutRules = () => {
    for (const rules of document.querySelectorAll('script[type="speculationrules" i]')) rules.remove()
  }
  new MutationObserver(withoutRules).observe(document, { subtree: true, childList: true })
  window.navigation?.addEventListener('navigate', (event) => {
    if (!event.destination.sameDocument && !mayLead(event.destination.url)) event.preventDefault()
  })
  window.open = (address) => {
    if (mayLead(address)) open(address, '_blank', 'noopener')
    return null
  }
  // An empty frame has a window of its own, with all that was taken away here.
  for (const name of ['contentWindow', 'contentDocument']) {
    const { get } = Object.getOwnPropertyDescriptor(HTMLIFrameElement.prototype, name)
    const tamed = function () {
      const there = get.call(this)
      const inner = there?.defaultView ?? there
      try {
        inner.open = window.open
        for (const call of ['RTCPeerConnection', 'webkitRTCPeerConnection']) delete inner[call]
      } catch {
        // It is none of this page.
      }
      return there
    }
    Object.defineProperty(HTMLIFrameElement.prototype, name, { get: tamed })
  }
  const press = (event) => {
    const link = event.target.closest?.('a[href], area[href]')
    const isApart = !window.navigation || !/^(?:_self)?$/.test(link?.target)
    if (link && isApart && !mayLead(link.href)) event.preventDefault()
  }
  addEventListener('click', press, true)
})()
