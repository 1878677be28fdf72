/*
 * Finds the one address that a name stands for in Outlook. Contacts and senders are brought into
 * the same written form, name and address together, so that `thingsNamed` can match either part.
 * One address comes back as `written`; none or several come back as a question.
 */
import type { Write } from '#connectors/changes/row'
import { thingsNamed } from '#connectors/changes/thing-meant'
import { listOf, recordOf } from '#rules/record'
import { peopleIn } from '#rules/records/mails'
import { textOf } from '#rules/text'

/** Somebody's address, among the contacts and then among those who have written; or what has to be asked first. */
export async function addressInOutlook(name: string, read: Write['read']): Promise<{ written: string } | string> {
  const contacts = await read('searchContacts', { query: name }, 'outlook-contacts')
  const known = listOf(recordOf(contacts.result).records).flatMap((one) => {
    const { Name, Email } = recordOf(recordOf(one).fields)
    // A quote inside the name would end the quoted part too early. Contacts without an address are
    // dropped.
    return Email ? `"${textOf(Name).replaceAll('"', '')}" <${textOf(Email)}>` : []
  })
  const mails = known.length > 0 ? null : await read('searchMessages', { q: name }, 'outlook-mail')
  const senders = listOf(recordOf(mails?.result).messages).map((mail) => textOf(recordOf(mail).from))
  const people = [...known, ...senders].flatMap((written) =>
    // The address tells a name too.
    peopleIn(written).map(({ address }) => ({ id: address.toLowerCase(), name: written })),
  )
  const found = thingsNamed(people, name)
  // The ids are in lower case, so ten mails from one sender count as one address and raise no
  // question.
  const addresses = [...new Set(found.map(({ id }) => id))]
  if (addresses.length === 0) return `I have no address for ${name} — what is it?`
  if (addresses.length > 1) return `Which address of ${name} do you mean: ${addresses.slice(0, 5).join(' or ')}?`
  return { written: found[0]!.name }
}
