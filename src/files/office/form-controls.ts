/** The places of a Word form that one clicks into. None of these holds another. */
const control = /<w:sdt>(?:(?!<w:sdt>)[\s\S])*?<\/w:sdt>/g

/**
 * A field that was filled in is no longer marked as empty, and a ticked box counts as ticked: whoever reads the form by program goes
 * by these marks.
 */
export function withFilledControls(before: string, after: string): string {
  if (!after.includes('<w:sdt>')) return after
  const untouched = new Set(before.match(control))
  return after.replace(control, (xml) => (untouched.has(xml) ? xml : filled(xml)))
}

function filled(xml: string): string {
  const [, head = '', content = ''] = /^([\s\S]*?<\/w:sdtPr>)([\s\S]*)$/.exec(xml) ?? []
  if (!head) return xml
  const box = /<w14:checkbox\b[^<>]*>[\s\S]*?<\/w14:checkbox>/.exec(head)?.[0]
  if (box) return ticked(head, content, box)
  if (!/<w:t[\s>][^<]*<\/w:t>/.test(content)) return xml
  // What is kept beside the text would be shown in its place, or contradict it.
  const now = head
    .replace(/<w:showingPlcHdr\b[^<>]*\/>|<w(?:15)?:dataBinding\b[^<>]*\/>/g, '')
    .replace(/\sw:(?:fullDate|lastValue)="[^"]*"/g, '')
  const isGrey = head.includes('<w:showingPlcHdr')
  return now + (isGrey ? content.replace(/<w:(?:rStyle|color)\b[^<>]*\/>/g, '') : content)
}

function ticked(head: string, content: string, box: string): string {
  const signOf = (state: string, usual: string) =>
    String.fromCodePoint(
      Number.parseInt(new RegExp(`<w14:${state} w14:val="([\\dA-F]+)"`, 'i').exec(box)?.[1] ?? usual, 16),
    )
  const [yes, no] = [signOf('checkedState', '2612'), signOf('uncheckedState', '2610')]
  const [, sign = ''] = /<w:t(?:\s[^<>]*)?>\s*([^<\s])/u.exec(content) ?? []
  const isOn = sign !== '' && sign !== no && sign !== '☐'
  const now = box.replace(/<w14:checked\b[^<>]*\/>/, `<w14:checked w14:val="${isOn ? 1 : 0}"/>`)
  // Models know more than one sign for it.
  return (
    head.replace(box, () => now) +
    content.replace(/(<w:t(?:\s[^<>]*)?>\s*)[^<\s]/u, (_, start) => start + (isOn ? yes : no))
  )
}
