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
  const { hosts, addresses, keeps, quiet, films } = JSON.parse(frame.dataset.open)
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
    // What an address says goes with it, so whoever presses sees all of it. Browsers show no more than so much.
    if (!isHere && !isOpen(url) && /^http/.test(url.protocol)) {
      if (url.href.length > 1800) return alert(`This link is too long to be shown, so it isn’t opened: ${url.host}`)
      if (!confirm(`Open this page?\n\n${url}`)) return
    }
    if (isApart) open(url, '_blank', 'noopener')
    else location.href = url
  }
  // As what a PDF does when it is opened, or a formula in a table. Any other kind may hold more than can be seen from here.
  const speaks = {
    pdf: /\/(?:OpenAction(?!\s*\[)|AA(?=[\s<%])|JS(?=[\s(<%])|JavaScript|SubmitForm|ImportData|Launch|GoTo[RE]|XFA|ObjStm|[\w-]*#(?:4[1-9a-f]|5[\da]|6[1-9a-f]|7[\da]))/i,
    // "-20" is none, whatever stands beside it.
    csv: /(?:^|[,;\t\r\n"])\s*(?:[=@]|[+-](?![\d\s./-]*\d\s*(?:[,;\t\r\n"]|$)))[^\r\n]*?(?:[|[]|\b(?!(?:SUM|AVERAGE|MIN|MAX|ROUND|COUNT|IF)\()[a-z][\w.]*\()/i,
  }
  const isQuiet = async (file, name) => {
    const kind = /\.pdf$/i.test(name) ? speaks.pdf : /\.(?:[ct]sv|tab)$/i.test(name) ? speaks.csv : null
    if (kind) return !kind.test((await file.text()).replaceAll('\0', ''))
    const start = new TextDecoder('latin1').decode(await file.slice(0, 12).arrayBuffer())
    const isFilm = new RegExp(films.name, 'i').test(name)
    return isFilm ? new RegExp(films.start).test(start) : new RegExp(quiet, 'i').test(name)
  }
  const save = async (file, given) => {
    if (!(file instanceof Blob)) return
    const name =
      `${given}`
        .replace(/[\p{Cc}\p{Cf}/\\]/gu, '')
        .replace(/[\s.]+$/, '')
        .slice(-100) || 'file'
    // What takes a while to be made comes long after the press.
    const isPressed = navigator.userActivation?.isActive !== false
    const warning = (await isQuiet(file, name)) ? '' : '\n\nAs soon as it is opened, it may send on what stands in it.'
    if ((warning || !isPressed) && !confirm(`Save ${name}?${warning}`)) return
    // By any other type a browser would give it another ending.
    const href = URL.createObjectURL(new Blob([file], { type: 'application/octet-stream' }))
    Object.assign(document.createElement('a'), { href, download: name }).click()
    setTimeout(() => URL.revokeObjectURL(href), 60_000)
  }
  // At an address that pages share, the browser would let each of them know what it has let one know. So each is asked about by itself.
  let mayKnowPlace = keeps || undefined
  const tellPlace = (to, { isWatched, options }) => {
    const tell = ({ timestamp, coords }) => {
      const { latitude, longitude, accuracy, altitude, altitudeAccuracy, heading, speed } = coords
      const place = { latitude, longitude, accuracy, altitude, altitudeAccuracy, heading, speed }
      to.postMessage({ timestamp, coords: place })
    }
    const refuse = ({ code, message }) => to.postMessage({ code, message })
    // Whoever has said no isn't asked again.
    mayKnowPlace ??= confirm(`Tell “${document.title.replace(/[“”]/g, "'").slice(0, 60)}” where you are?`)
    if (!mayKnowPlace) return refuse({ code: 1, message: 'User denied Geolocation' })
    const { geolocation } = navigator
    if (!isWatched) return geolocation.getCurrentPosition(tell, refuse, options)
    const watch = geolocation.watchPosition(tell, refuse, options)
    to.onmessage = () => geolocation.clearWatch(watch)
  }
  addEventListener('message', ({ source, data, ports }) => {
    if (source !== frame.contentWindow) return
    const { begins, at = '', stores, address, isApart, file, name, place } = data
    if (place) tellPlace(ports[0], place)
    if (file) void save(file, name)
    if (begins !== undefined) show(within(begins) + at)
    if (stores) keep(stores)
    if (address) lead(address, isApart)
  })
  show(first)
})()
