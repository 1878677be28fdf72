import { sumIn } from '#rules/money'
import { plain } from '#rules/pages/site-words'

/** What a press on a control does that can't be taken back: it costs money, goes out to others, or is gone. */
export type Binding = 'buy' | 'delete' | 'send'

/** From many languages, without accents. One of another language is known by the page it stands on. */
const labels: Record<Binding, RegExp> = {
  buy: new RegExp(
    `(?<![a-z])(?:${[
      'buy|purchase|pre-?order|pay|pay now|place (?:(?:the|your|my) )?(?:order|bid)|order now|submit order|(?:complete|confirm|finish) (?:(?:the|your|my) )?(?:purchase|order|payment|booking)',
      'check ?out|proceed to (?:payment|checkout)|subscribe|book|book now|reserve|donate|start (?:my |your )?(?:free )?trial|upgrade',
      'kaufen|jetzt kaufen|kauf abschliessen|(?:vor)?bestellen|bestellung (?:abschicken|aufgeben|abschliessen)|zahlungspflichtig|bezahlen|zahlen|zur kasse|buchen|reservieren|abonnieren|spenden',
      'comprar|pagar|realizar pedido|hacer pedido|finalizar compra|tramitar pedido|reservar|suscribirse|donar',
      'acheter|payer|commander|passer (?:la )?commande|reserver|faire un don|acquista|compra|paga|ordina|prenota|abbonati|assinar|finalizar pedido|kopen|betalen|bestel|kup|zaplac',
    ].join(
      '|',
    )})(?![a-z])|купить|оплатить|заказать|购买|購買|买下|付款|支付|下单|下單|结算|結算|结账|結帳|预订|預訂|订阅|購入|注文|支払|予約|구매|결제|주문|예약`,
  ),
  delete: new RegExp(
    `(?<![a-z])(?:${[
      'delete|erase|remove|discard|unsubscribe|deactivate|close (?:my |your )?account|cancel (?:my |your )?(?:subscription|order|booking|account|membership|reservation)',
      'loschen|entfernen|kundigen|stornieren|abbestellen|eliminar|borrar|cancelar (?:suscripcion|pedido|reserva)|darse de baja|supprimer|effacer|resilier|elimina|cancella|disdici|excluir|apagar|verwijderen|usun',
    ].join('|')})(?![a-z])|удалить|删除|刪除|注销|退订|削除|解約|삭제|해지`,
  ),
  send: new RegExp(
    `(?<![a-z])(?:${[
      'send|submit|post|publish|reply|confirm|apply now|register|sign ?up|create (?:an |my )?account|transfer|invite|agree|accept and continue|request|vote|sign (?:now|here|document|contract)|join',
      'senden|absenden|abschicken|versenden|verschicken|einreichen|veroffentlichen|antworten|bestatigen|registrieren|anmeldung abschliessen|konto erstellen|uberweisen|einladen|zustimmen|beantragen',
      "enviar|publicar|responder|confirmar|registrarse|crear cuenta|transferir|aceptar|solicitar|envoyer|soumettre|publier|repondre|confirmer|valider|s'inscrire|creer un compte|invia|pubblica|rispondi|conferma|iscriviti|registrati|registar|cadastrar|verzenden|versturen|bevestigen|wyslij",
    ].join(
      '|',
    )})(?![a-z])|отправить|опубликовать|подтвердить|зарегистрироваться|发送|發送|提交|发布|發布|确认|確認|注册|註冊|同意|送信|投稿|登録|보내기|제출|확인|등록|가입`,
  ),
}

const longest = 60

/** What a button with this label does for good, null for all that can be undone. A long label is a text, not an order. */
export function bindingOf(label: string): Binding | null {
  const said = plain(label)
  if (said.length > longest) return null
  return (['buy', 'delete', 'send'] as const).find((binding) => labels[binding].test(said)) ?? null
}

/**
 * “Buy now”, “Bestellen” and “Pay 12.80 €” are orders and nothing else. “Book club” and “Zahlen und Fakten” are called so as well, and “Checkout” leads to
 * where one pays.
 */
export function isPlainOrder(label: string): boolean {
  const said = plain(label.replace(sumIn(label), ' ')).replace(toTill, ' ')
  if (said.length > longest) return false
  if (owesPay.test(said)) return true
  // “Bestellen und bezahlen” says it twice.
  const left = [labels.buy, labels.delete].reduce((text, order) => text.replace(new RegExp(order, 'g'), ' '), said)
  return left !== said && !isNamesake.test(said) && !/\p{L}/u.test(left.replace(small, ' '))
}
/** So the last button of a shop has to be called by law in all of the European Union, unless it says “buy”. */
const owesPay =
  /zahlungspflichtig (?:bestell|buch|reserv|abonn)|obligation (?:to pay|de pa[iy])|obbligo di paga|obligacion de paga?|obrigacao de paga|betalingsverplicht|betalingsforpligt|betalningsskyld|betalningsansvar|obowiazkiem zap[lł]aty|povinnosti? platby|fizetesi kotelezettseg|maksuvelvol|obligati[ae] (?:de plata|platii)/
/** “Check out” also ends a stay. */
const toTill = /(?<![a-z])(?:checkout|proceed to (?:payment|checkout)|zur kasse)(?![a-z])/
/** A kind of thing, and figures. */
const isNamesake = /^(?:book|zahlen)$/
const small =
  /(?<![a-z])(?:now|and|all|it|this|confirm|bestatigen|confirmer|confirmar|conferma|bevestig|bevestigen|the|my|your|for|order|here|online|jetzt|hier|und|alle|verbindlich|kostenpflichtig|ahora|y|ya|maintenant|et|ora|adesso|subito|agora|e|en|nu|teraz|i)(?![a-z])|立即|马上|馬上|确认|確認|する|すぐに|하기|지금/g
