// A download could carry something out by its address, and nobody would look at what is saved. So a page within bounds hands the file to the
// document around it, which asks and saves.
;(() => {
  const files = new Map()
  const { createObjectURL, revokeObjectURL } = URL
  URL.createObjectURL = (file) => {
    const address = createObjectURL.call(URL, file)
    if (file instanceof Blob) files.set(address, file)
    return address
  }
  URL.revokeObjectURL = (address) => {
    files.delete(address)
    revokeObjectURL.call(URL, address)
  }
  const handOver = ({ href, download: name }) => {
    const send = (file) => parent.postMessage({ vexoraFrame: 'file', name, file }, '*')
    if (files.has(href)) send(files.get(href))
    else if (href.startsWith('data:')) void fetch(href).then(async (answer) => send(await answer.blob()))
  }
  // Most scripts press a link that stands nowhere in the page.
  const { click, dispatchEvent } = HTMLAnchorElement.prototype
  const isLoose = (link) => link.hasAttribute('download') && !link.isConnected
  HTMLAnchorElement.prototype.click = function () {
    return isLoose(this) ? handOver(this) : click.call(this)
  }
  HTMLAnchorElement.prototype.dispatchEvent = function (event) {
    if (event.type !== 'click' || !isLoose(this)) return dispatchEvent.call(this, event)
    handOver(this)
    return true
  }
  document.addEventListener('click', (event) => {
    const link = event.target.closest?.('a[href][download]')
    if (!link || !/^(?:blob|data):/i.test(link.getAttribute('href'))) return
    event.preventDefault()
    handOver(link)
  })
})()
