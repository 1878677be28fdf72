/** Lets the user pick a file. Null when there is none. Only a press may call this: browsers open no picker otherwise. */
export function chooseFile(accept: string): Promise<File | null> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = accept
  input.hidden = true
  // Safari forgets one that isn't part of the page.
  document.body.append(input)
  return new Promise((done) => {
    const finish = () => {
      input.remove()
      done(input.files?.[0] ?? null)
    }
    input.addEventListener('change', finish)
    input.addEventListener('cancel', finish)
    input.click()
  })
}
