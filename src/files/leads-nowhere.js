// Around a page that is opened from a disk stands nobody who asks before it leads on, and an address can carry away what was entered there.
;(() => {
  const { hosts, links } = JSON.parse(document.currentScript.dataset.open)
  const [ask, open] = [window.confirm, window.open].map((method) => method.bind(window))
  const isOpen = ({ host, hostname, href }) =>
    // Another page of the same app, or what it has made.
    !host ||
    host === location.host ||
    (links.includes(href) && navigator.userActivation?.isActive !== false) ||
    hosts.some((one) => (one.startsWith('*') ? hostname.endsWith(one.slice(1)) : hostname === one))
  const mayLead = (address) => {
    const url = new URL(address, document.baseURI)
    return isOpen(url) || ask(`Open this page?\n\n${url}`)
  }
  const stopCalls = (view) => {
    for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) delete view[name]
  }
  stopCalls(window)
  window.navigation?.addEventListener('navigate', (event) => {
    if (!event.destination.sameDocument && !mayLead(event.destination.url)) event.preventDefault()
  })
  // Whoever opens an empty window writes into it what is to be looked at or printed. A frame over the page takes that as well, and the bounds of
  // this page hold there.
  const sheet = () => {
    const [frame, leave] = ['iframe', 'button'].map((name) => document.createElement(name))
    const remove = () => {
      frame.remove()
      leave.remove()
    }
    frame.setAttribute('sandbox', 'allow-same-origin allow-scripts allow-modals')
    frame.style =
      'position: fixed; inset: 0; z-index: 2147483647; width: 100%; height: 100%; border: 0; background: #fff'
    leave.style = 'position: fixed; top: 8px; right: 24px; z-index: 2147483647; font: 20px sans-serif'
    leave.textContent = '✕'
    leave.onclick = remove
    document.documentElement.append(frame, leave)
    const { contentWindow } = frame
    stopCalls(contentWindow)
    return Object.assign(contentWindow, { close: remove })
  }
  window.open = (address) => {
    if (/^(?:about:blank)?$/.test(address ?? '')) return sheet()
    if (mayLead(address)) open(address, '_blank', 'noopener')
    return null
  }
  const press = (event) => {
    const link = event.target.closest?.('a[href], area[href]')
    const isApart = !window.navigation || !/^(?:_self)?$/.test(link?.target)
    if (link && isApart && !mayLead(link.href)) event.preventDefault()
  }
  addEventListener('click', press, true)
})()
