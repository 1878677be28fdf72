// Around a page that its browser can't be told to keep here. It stands in a frame that leads nowhere else, and says which link was pressed in it
// and what it stores.
;(() => {
  const { origin, pathname, search, hash } = location
  const within = (query) => {
    const asked = new URLSearchParams(query)
    asked.set('within', '')
    return `${pathname}?${asked}`
  }
  const first = within(search) + hash
  // The page has gone on to another one of its site, and has its frame already.
  if (parent !== window) return location.replace(first)
  const rule = Object.assign(document.createElement('meta'), { httpEquiv: 'Content-Security-Policy' })
  rule.content = `frame-src ${origin}${pathname}`
  document.head.append(rule)

  let frame = document.querySelector('iframe')
  const { hosts, addresses, keeps } = JSON.parse(frame.dataset.open)
  let kept = keeps ? Object.entries(localStorage) : []
  const show = (address) => {
    const next = frame.cloneNode()
    // It is there before the first script of the page.
    next.name = `vexora:${JSON.stringify(kept)}`
    next.src = address
    frame.replaceWith(next)
    frame = next
  }
  const keep = (entries) => {
    kept = entries.map((entry) => entry.map(String))
    if (!keeps) return
    const names = kept.map(([name]) => name)
    for (const name of Object.keys(localStorage)) if (!names.includes(name)) localStorage.removeItem(name)
    for (const [name, text] of kept) localStorage.setItem(name, text)
  }
  const isOpen = ({ hostname, href }) =>
    addresses.includes(href) ||
    hosts.some((host) => (host.startsWith('*') ? hostname.endsWith(host.slice(1)) : hostname === host))
  const lead = (address, isApart) => {
    const url = new URL(address)
    const isHere = url.origin === origin && url.pathname === pathname
    if (!/^(?:https?|mailto|tel):$/.test(url.protocol)) return
    if (!isHere && !isOpen(url)) {
      const isPressed = navigator.userActivation?.isActive !== false
      // What an address says goes with it, so whoever presses sees all of it.
      if (!isPressed || (/^http/.test(url.protocol) && !confirm(`Open this page?\n\n${url}`))) return
    }
    if (isApart) open(url, '_blank', 'noopener')
    else location.href = url
  }
  addEventListener('message', ({ source, data }) => {
    if (source !== frame.contentWindow) return
    const { begins, at = '', stores, address, isApart } = data
    if (begins !== undefined) show(within(begins) + at)
    if (stores) keep(stores)
    if (address) lead(address, isApart)
  })
  show(first)
})()
