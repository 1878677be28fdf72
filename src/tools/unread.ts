import { phraseBook } from '#rules/language/phrase-book'
import type { PageState } from '#rules/pages/page-state'
import type { PageRead } from '#tools/search/pages'

const reasons: Readonly<Record<PageState, string>> = {
  ok: 'nothing readable came back',
  blocked: 'its site refuses everybody but people',
  error_page: 'there is no such page, or its site has a fault',
  login_wall: 'it can only be read after signing in',
  consent_wall: 'nothing readable came back',
  loading_shell: 'nothing readable came back',
  empty: 'nothing readable came back',
  too_large: 'it is too large',
  own: 'it belongs to this app itself',
  wrong_product: 'it shows another product',
}

function reasonOf({ state, error, via }: PageRead): string {
  if (error === 'dns resolution failed') return 'there is no site at this address'
  // It was never asked.
  return via === 'gate' ? 'it lies in a private network' : reasons[state]
}

/** What the user is told of pages that could not be read. A model would make up what they say. */
export function tellUnread(pages: readonly { name: string; read: PageRead }[], tongue: string): string {
  const lines = pages.map(({ name, read }) => `I couldn’t read ${name}: ${reasonOf(read)}.`)
  return [...lines, 'Check the address, or paste the text here.'].map((line) => book(tongue, line)).join(' ')
}

const book = phraseBook(`
I couldn’t read <1>: <why>. | <1> konnte ich nicht lesen: <why>. | No he podido leer <1>: <why>. | Je n’ai pas pu lire <1> : <why>. | Non sono riuscito a leggere <1>: <why>. | Não consegui ler <1>: <why>. | 我读不了 <1>：<why>。
Check the address, or paste the text here. | Sieh dir die Adresse noch einmal an, oder füg den Text hier ein. | Revisa la dirección o pega aquí el texto. | Vérifie l’adresse, ou colle le texte ici. | Controlla l’indirizzo o incolla qui il testo. | Confira o endereço ou cole o texto aqui. | 请检查地址，或把文字粘贴到这里。
nothing readable came back | es kam nichts Lesbares zurück | no ha llegado nada legible | rien de lisible n’est revenu | non è arrivato nulla di leggibile | não veio nada legível | 没有返回可读的内容
its site refuses everybody but people | ihre Website lässt nur Menschen herein | su sitio solo deja entrar a personas | son site ne laisse entrer que des humains | il suo sito fa entrare solo persone | o site só deixa entrar pessoas | 该网站只允许真人访问
there is no such page, or its site has a fault | es gibt sie nicht, oder ihre Website ist gestört | no existe o su sitio tiene un fallo | elle n’existe pas, ou son site est en panne | non esiste o il suo sito ha un guasto | não existe ou o site está com falha | 该页面不存在，或网站出了故障
it can only be read after signing in | sie ist nur nach einer Anmeldung zu lesen | solo se puede leer tras iniciar sesión | il faut se connecter pour la lire | si può leggere solo dopo l’accesso | só dá para ler depois de entrar | 需要登录才能阅读
it is too large | sie ist zu groß | es demasiado grande | elle est trop grande | è troppo grande | é grande demais | 页面太大
it belongs to this app itself | sie gehört zu dieser App selbst | pertenece a esta misma app | elle appartient à cette application | appartiene a questa stessa app | pertence a este próprio app | 它属于本应用自身
it shows another product | sie zeigt ein anderes Produkt | muestra otro producto | elle montre un autre produit | mostra un altro prodotto | mostra outro produto | 它显示的是另一件商品
there is no site at this address | unter dieser Adresse gibt es keine Website | no hay ningún sitio en esta dirección | il n’y a pas de site à cette adresse | a questo indirizzo non c’è nessun sito | não há nenhum site neste endereço | 这个地址没有网站
it lies in a private network | sie liegt in einem privaten Netz | está en una red privada | elle se trouve dans un réseau privé | si trova in una rete privata | fica em uma rede privada | 它在私有网络中
`)
