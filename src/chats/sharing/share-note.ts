/** A word in passing, which takes no presses. */
export function shareNote76(words: string): void {
  const note = document.createElement('div')
  note.className = 'share-note'
  note.dataset.shareNote = ''
  note.role = 'status'
  note.textContent = words
  document.body.append(note)
  // A whole sentence takes longer to read.
  setTimeout(() => note.remove(), Math.max(2200, 70 * words.length))
}
