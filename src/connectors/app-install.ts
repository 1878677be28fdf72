import type { Chat } from '#core/records'
import { tellingOf, tongueOf } from '#rules/language/languages'

/** Apps that others have made for GitHub are installed on GitHub's own page, for an account that is chosen there. */

const pageOf = (name: string) => `https://github.com/apps/${name}/installations/new`

const english = {
  opened: (name: string, _page: string) =>
    `I opened the install page for ${name} in your browser — pick the account or organisation to install it on.`,
  held: (name: string, page: string) =>
    `Open [the install page for ${name}](${page}) and pick the account or organisation to install it on.`,
  which: 'Which GitHub App should I install — give me its exact name, the part after github.com/apps/.',
}

const replies: Readonly<Record<string, typeof english>> = {
  de: {
    opened: (name) =>
      `Ich habe die Installationsseite von ${name} in deinem Browser geöffnet. Wähl dort das Konto oder die Organisation.`,
    held: (name, page) =>
      `Öffne [die Installationsseite von ${name}](${page}) und wähl dort das Konto oder die Organisation.`,
    which: 'Welche GitHub-App soll ich installieren? Nenn mir den genauen Namen, den Teil nach github.com/apps/.',
  },
  es: {
    opened: (name) =>
      `He abierto la página de instalación de ${name} en tu navegador. Elige allí la cuenta o la organización.`,
    held: (name, page) =>
      `Abre [la página de instalación de ${name}](${page}) y elige allí la cuenta o la organización.`,
    which: '¿Qué GitHub App instalo? Dime su nombre exacto, la parte que va después de github.com/apps/.',
  },
  fr: {
    opened: (name) =>
      `J'ai ouvert la page d'installation de ${name} dans ton navigateur. Choisis-y le compte ou l'organisation.`,
    held: (name, page) => `Ouvre [la page d'installation de ${name}](${page}) et choisis le compte ou l'organisation.`,
    which: 'Quelle GitHub App faut-il installer ? Donne-moi son nom exact, la partie après github.com/apps/.',
  },
  it: {
    opened: (name) =>
      `Ho aperto la pagina di installazione di ${name} nel tuo browser. Scegli lì l’account o l’organizzazione.`,
    held: (name, page) =>
      `Apri [la pagina di installazione di ${name}](${page}) e scegli l’account o l’organizzazione.`,
    which: 'Quale GitHub App devo installare? Dimmi il nome esatto, la parte dopo github.com/apps/.',
  },
  pt: {
    opened: (name) => `Abri a página de instalação de ${name} no seu navegador. Escolha lá a conta ou a organização.`,
    held: (name, page) => `Abra [a página de instalação de ${name}](${page}) e escolha a conta ou a organização.`,
    which: 'Qual GitHub App devo instalar? Diga o nome exato, a parte depois de github.com/apps/.',
  },
  zh: {
    opened: (name) => `已在浏览器中打开 ${name} 的安装页面，请在那里选择账号或组织。`,
    held: (name, page) => `请打开 [${name} 的安装页面](${page})，并选择账号或组织。`,
    which: '要安装哪个 GitHub App？请告诉我准确名称，即 github.com/apps/ 后面的部分。',
  },
}

const named =
  /github\.com\/apps\/([\w-]+)|github[ -]app\s+(?:(?:called|named|namens|llamada|appelée|chiamata|chamado)\s+)?["“„«]?([\w.-]+)/i

/** Opens the page, where nothing is installed before the user has chosen an account. */
export function openAppInstall(wanted: string, { messages }: Pick<Chat, 'messages'>): string {
  const text = messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const words = replies[tongueOf(tellingOf('', messages))] ?? english
  const [, linked, behind = ''] = named.exec(text) ?? []
  const name = (wanted.replace(/^.*github\.com\/apps\//i, '') || linked || behind).trim()
  if (!/^[\w-]{1,100}$/.test(name)) return words.which
  const page = pageOf(name)
  if (window.VexoraAndroid?.openExternalPage) window.VexoraAndroid.openExternalPage(page)
  else {
    const opened = window.open(page, '_blank')
    if (!opened) return words.held(name, page)
    opened.opener = null
  }
  return words.opened(name, page)
}
