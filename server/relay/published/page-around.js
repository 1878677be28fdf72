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
  const { hosts, addresses, keeps, quiet } = JSON.parse(frame.dataset.open)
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
    // Which of its own links a page goes to by itself could say something, too.
    if (!isHere && navigator.userActivation?.isActive === false) return
    // What an address says goes with it, so whoever presses sees all of it.
    if (!isHere && !isOpen(url) && /^http/.test(url.protocol) && !confirm(`Open this page?\n\n${url}`)) return
    if (isApart) open(url, '_blank', 'noopener')
    else location.href = url
  }
  // As a link in a PDF or a formula in a table. Any other kind may hold more than can be seen from here.
  const speaks = {
    pdf: /\/(?:JS|JavaScript|AA|URI|SubmitForm|ImportData|Launch|GoTo[RE]|XFA|ObjStm)\b|\/\w*#/,
    csv: /(?:^|[,;\t\r\n"])\s*[=+\-@][^\r\n]*?(?:[|[]|\b(?!(?:SUM|AVERAGE|MIN|MAX|ROUND|COUNT|IF)\()[a-z][\w.]*\()/i,
  }
  const save = async (file, given) => {
    if (!(file instanceof Blob) || navigator.userActivation?.isActive === false) return
    const name =
      `${given}`
        .replace(/[\p{Cc}\p{Cf}/\\]/gu, '')
        .replace(/[\s.]+$/, '')
        .slice(-100) || 'file'
    const kind = /\.pdf$/i.test(name) ? speaks.pdf : /\.(?:[ct]sv|tab)$/i.test(name) ? speaks.csv : null
    const isQuiet = kind ? !kind.test((await file.text()).replaceAll('\0', '')) : new RegExp(quiet, 'i').test(name)
    const warning = 'As soon as it is opened, it may send on what stands in it.'
    if (!isQuiet && !confirm(`Save ${name}?\n\n${warning}`)) return
    // By any other type a browser would give it another ending.
    const href = URL.createObjectURL(new Blob([file], { type: 'application/octet-stream' }))
    Object.assign(document.createElement('a'), { href, download: name }).click()
    setTimeout(() => URL.revokeObjectURL(href), 60_000)
  }
  addEventListener('message', ({ source, data }) => {
    if (source !== frame.contentWindow) return
    const { begins, at = '', stores, address, isApart, file, name } = data
    if (file) void save(file, name)
    if (begins !== undefined) show(within(begins) + at)
    if (stores) keep(stores)
    if (address) lead(address, isApart)
  })
  show(first)
})()
