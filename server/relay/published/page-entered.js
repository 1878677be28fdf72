// A browser keeps what is typed into the page beside its chat apart from what is typed into its tab. So the link from the
// chat brings along what was entered there, and it is taken up unless something else has been entered here since.
;(() => {
  const given = /^#vexora-entered=(.*)$/s.exec(location.hash)?.[1]
  const query = location.search.replace(/[?&]pressed=\w+$/, '')
  history.replaceState(null, '', location.pathname + query + (given === undefined ? location.hash : ''))
  if (given === undefined) return
  const printOf = (entries) =>
    Array.from(JSON.stringify(entries.toSorted())).reduce((sum, sign) => (sum * 31 + sign.codePointAt(0)) % 2 ** 40, 7)
  const here = Object.entries(localStorage)
  if (here.length > 0 && !document.cookie.split('; ').includes(`vexora-entered=${printOf(here)}`)) return
  const entries = JSON.parse(decodeURIComponent(given))
  localStorage.clear()
  for (const [name, text] of entries) localStorage.setItem(name, text)
  // biome-ignore lint/suspicious/noDocumentCookie: over plain http, as at home, a browser offers no other way.
  document.cookie = `vexora-entered=${printOf(entries)}; max-age=34560000; samesite=strict`
})()
