/*
 * Pins down, on small invented pages in many languages, which buttons answer a cookie notice. The
 * same page is put to several judges: cookieWall finds the notice and its refusal, consentsOn
 * lists the buttons that would agree, and lvAutoGate5 gives the one that may be pressed without a
 * planner. Three tables hold each other in balance: walls, pages that only resemble one, and
 * notices that leave no choice. A word added to please a row of one table can break a row of
 * another, so they have to be run together. No state is shared, as each test builds its own page.
 */
import { expect, test } from 'vitest'
import { lvAutoGate5 } from '#browser/task/autopilot'
import { controls, pageOf } from '#browser/task/judging.fixture'
import { answersNothing, consentsOn, cookieWall } from '#rules/pages/cookie-walls'
import { expectQuick } from '../../../tests/support/hostile'

/** A page reads its buttons below its sentences. */
const pageWith = (text: string, labels: string) => {
  // The bar with its spaces parts the labels, so a label may have spaces and commas of its own, as
  // “No, thank you” does. Without a bar the page has a single button.
  const names = labels.split(' | ')
  // All labels share one last line, in the order of the elements. The tests below count on that
  // order: elements[0] is the first label of a row, and the last element is its last label.
  return pageOf([text, names.join(' ')].join('\n'), { elements: controls(...names.map((name) => `button ${name}`)) })
}

test('a notice that has its buttons in its own line is answered by these, and not by what stands near it', () => {
  const names = ['Kaffee', 'Besuch', 'Alle akzeptieren', 'Ablehnen', 'M', 'L']
  // “Kaffee” and “Besuch” are buttons in the line before the notice, run together with the name of
  // the shop, and “M” and “L” are sizes in the line after it. Only two of the six buttons stand in
  // the notice's own line.
  const text = 'HofladenKaffeeBesuch\nWir verwenden Cookies für die Statistik. Alle akzeptieren Ablehnen\nGröße\nM L'
  const page = pageOf(text, { elements: controls(...names.map((name) => `button ${name}`)) })
  // Both answers are compared at once, so that a failure shows them side by side. A third name in
  // the list of consents would mean that choosing a size or opening a menu is taken for agreeing
  // to cookies.
  expect([cookieWall(page)?.refusal?.text, consentsOn(page).map((one) => one.text)]).toEqual([
    'Ablehnen',
    ['Alle akzeptieren'],
  ])
})

// Idle is a line that belongs to the notice while the question is about something else. The first
// two rows have the same line, and only the question turns true into false: whoever asks about
// tracking is answered by that sentence. The last row has the word “cookies” in a line about food,
// which is not the notice.
test.each([
  ['We use cookies to measure our visits.', 'When do you open?', true],
  ['We use cookies to measure our visits.', 'Does the bakery track me with cookies?', false],
  ['We open at nine.', 'When do you open?', false],
  ['Our cookies have no nuts in them.', 'What is in the biscuits?', false],
])('“%s” as an answer to “%s” says nothing: %s', (line, wish, isIdle) => {
  // The notice is on the page in every row, also where the line in question is another one. So a
  // false in the last two rows comes from the line itself, and not from a page without a notice.
  const page = pageWith(`We use cookies to measure our visits.\n${line}`, 'Accept all | Reject all')
  expect(answersNothing(page, line, wish)).toBe(isIdle)
})

test('“+” in a window that has opened over a page is no answer to the notice at its foot', () => {
  // One height for each control, in the same order. The buttons of the notice are at 765, and
  // those of the window at 409 and 467, which is about 300 or more further up.
  const at = [765, 765, 409, 409, 467]
  const elements = controls('button Kabul et', 'button Reddet', 'button −', 'button +', 'button Uygula')
  // In the text the window follows the notice without a gap, so the order of the lines does not
  // show where one ends and the other begins.
  const text = 'Deneyiminizi iyileştirmek için çerez kullanıyoruz.\nKabul et\nReddet\nYolcular\nYetişkin − 1 +\nUygula'
  // The heights are matched by place. A control added above needs a height too, since the
  // exclamation mark would let an undefined one through without a word from the type checker.
  const page = pageOf(text, { elements: elements.map((one, place) => ({ ...one, y: at[place]! })) })
  // “Reddet” is missing because it refuses, and “−”, “+” and “Uygula” because they belong to the
  // window.
  expect(consentsOn(page).map((one) => one.text)).toEqual(['Kabul et'])
})

// A wall, its buttons, and the one that refuses. Without one, only a planner can find a way.
test.each([
  ['This site sets cookies to remember you and to measure our ads.', 'Sounds good | No, thank you', 'No, thank you'],
  ['We use cookies to build a profile of you with 88 partners.', 'OK | Manage choices', undefined],
  ['We build a profile of you.', 'OK | Reject all', 'Reject all'],
  ['Wir verwenden Cookies.', 'Alle akzeptieren | Alle ablehnen', 'Alle ablehnen'],
  [
    'We and our partners process data such as IP addresses to show you personalised ads.',
    'Agree and close | Disagree and close | Learn more',
    'Disagree and close',
  ],
  [
    'We would like to set additional cookies to understand how you use this service.',
    'Accept additional cookies | Reject additional cookies | View cookies',
    'Reject additional cookies',
  ],
  [
    'Avec nos 14 partenaires, nous mesurons combien de gens regardent un four.',
    'Tout accepter | Continuer sans accepter',
    'Continuer sans accepter',
  ],
  ['Käytämme evästeitä, jotta sivu toimii.', 'Vain välttämättömät | Hyväksy kaikki', 'Vain välttämättömät'],
  ['Vi använder cookies.', 'Endast nödvändiga | Godkänn alla', 'Endast nödvändiga'],
  ['Vi bruker informasjonskapsler.', 'Godta alle | Bare nødvendige', 'Bare nødvendige'],
  ['Tento web používá cookies.', 'Přijmout vše | Pouze nezbytné', 'Pouze nezbytné'],
  ['Ez az oldal cookie-kat használ.', 'Elfogadom | Csak a szükségesek', 'Csak a szükségesek'],
  ['Мы используем файлы cookie.', 'Принять все | Только необходимые', 'Только необходимые'],
  ['Χρησιμοποιούμε cookies.', 'Αποδοχή | Απόρριψη', 'Απόρριψη'],
  ['Používáme cookies.', 'Přijmout vše | Odmítnout', 'Odmítnout'],
  ['Ez az oldal cookie-kat használ.', 'Elfogadom | Elutasítom', 'Elutasítom'],
  ['Bu site cookie kullanır.', 'Kabul et | Reddet', 'Reddet'],
  ['Bu sitede çerezler kullanılır.', 'Kabul et | Reddet', 'Reddet'],
  ['Az oldal sütiket használ.', 'Elfogadom | Elutasítom', 'Elutasítom'],
  ['Vi använder kakor för statistik.', 'Godkänn alla | Endast nödvändiga', 'Endast nödvändiga'],
  ['نستخدم ملفات تعريف الارتباط لتحسين تجربتك.', 'موافق | رفض', 'رفض'],
  ['האתר משתמש בעוגיות.', 'אישור | סירוב', 'סירוב'],
  ['이 사이트는 쿠키를 사용합니다.', '동의 | 거부', '거부'],
  ['Мы используем файлы cookie.', 'Принять | Отклонить', 'Отклонить'],
  ['Vi bruker cookies.', 'Godta | Avslå', 'Avslå'],
  ["We'd like to use analytics cookies on your device.", "Allow | Don't allow", "Don't allow"],
  [
    'Your data, your choice\nWe and our advertisers share what you read in a profile.',
    'Fine by me | Essential cookies are enough',
    'Essential cookies are enough',
  ],
  ['My i nasi partnerzy przetwarzamy dane w celach reklamowych.', 'Zaakceptuj wszystkie | Odrzuć', 'Odrzuć'],
  ['Wir und 214 Partner legen Profile über dich an.', 'Okay | Nur das Nötige', 'Nur das Nötige'],
  [
    'Diese Seite verwendet Cookies, um dein Verhalten auszuwerten.',
    'Alles klar | Ohne Auswertung weiter',
    'Ohne Auswertung weiter',
  ],
  [
    'Mit Ihrer Einwilligung verarbeiten wir und unsere Partner Ihre Daten für Werbung.',
    'Zustimmen | Nicht zustimmen | Einstellungen',
    'Nicht zustimmen',
  ],
  [
    'Lesen Sie uns mit Werbung und Tracking, oder ohne beides für 3,99 € im Monat.',
    'Akzeptieren und weiter | Ablehnen und abonnieren',
    undefined,
  ],
  ['Wir setzen Cookies ein, um unsere Werbung zu messen. Details findest du im Datenschutz.', 'Verstanden', undefined],
  ['Diese Website verwendet Cookies.', 'Akzeptieren', undefined],
  ['Diese Website verwendet Cookies.', 'OK | Einstellungen', undefined],
  ['We use cookies to analyse our traffic.', 'Got it', undefined],
  ['Ce site utilise des cookies. En continuant, vous acceptez ceux de nos partenaires.', 'OK', undefined],
  [
    'Avec votre accord, nos 312 partenaires et nous utilisons des traceurs pour des publicités personnalisées.',
    "Continuer sans accepter → | Paramétrer | J'accepte",
    'Continuer sans accepter →',
  ],
  ['Ce site utilise des cookies pour mesurer son audience.', "D'accord | Non merci", 'Non merci'],
  ['Wir und 84 Partner möchten wissen, was Sie lesen.', 'Alles klar | Nur notwendige', 'Nur notwendige'],
  ['Usamos cookies nossos e de parceiros.', 'Tudo bem | Só os necessários', 'Só os necessários'],
  ['Nous déposons des cookies pour mieux vous connaître.', 'Je refuse tout | Ça me va', 'Je refuse tout'],
  [
    'Utilizamos cookies propias y de terceros para elaborar perfiles.',
    'Vale | Solo las imprescindibles',
    'Solo las imprescindibles',
  ],
  [
    'Nosotros y nuestros socios tratamos tus datos para mostrarte publicidad.',
    'Aceptar y seguir | No aceptar',
    'No aceptar',
  ],
  ['Usamos cookies para mostrarte anuncios.', 'Entendido | Rechazar y suscribirse por 2 €', undefined],
  [
    'Noi e terze parti selezionate utilizziamo cookie o tecnologie simili.',
    'Accetta | Continua senza accettare',
    'Continua senza accettare',
  ],
  [
    'Questo sito usa cookie di profilazione per inviarti pubblicità.',
    'Va bene | Solo quelli tecnici',
    'Solo quelli tecnici',
  ],
  ['Usamos cookies para criar um perfil dos seus interesses.', 'Concordo | Não concordo', 'Não concordo'],
  ['Wij en onze partners gebruiken cookies om je surfgedrag te volgen.', 'Prima | Liever niet', 'Liever niet'],
  ['Razem z partnerami zapisujemy pliki cookie, by tworzyć twój profil.', 'Jasne | Tylko niezbędne', 'Tylko niezbędne'],
  ['我们与合作伙伴使用 Cookie 来分析您的浏览行为并投放个性化广告。', '好的 | 仅使用必要的', '仅使用必要的'],
  ['本网站使用 Cookie 以提供个性化内容。', '同意 | 不同意', '不同意'],
  ['当サイトでは、広告を最適化するためにCookieを使用しています。', 'OK | 同意しない', '同意しない'],
  ['Choose your cookies\nCookies let our partners show you fitting offers.', 'All of them | None | Some', 'None'],
  [
    'By clicking “Accept”, you agree to the storing of cookies.',
    'Accept | Continue with essentials',
    'Continue with essentials',
  ],
  ['Wir brauchen dein Okay für Cookies von uns und anderen.', 'Alle annehmen | Alle ausschlagen', 'Alle ausschlagen'],
  ['Onze site plaatst cookies.', 'Oké | Nee, bedankt', 'Nee, bedankt'],
  ['Onze site plaatst cookies.', 'Prima! | Nee, bedankt!', 'Nee, bedankt!'],
  // "Only" beside "all" says enough.
  [
    'Wij onthouden je voorkeuren. Voor filmpjes zijn ook cookies van anderen nodig.',
    'Alles goed | Alleen wat nodig is',
    'Alleen wat nodig is',
  ],
  ['Vi använder kakor (cookies).', 'Alla är okej | Bara det som behövs', 'Bara det som behövs'],
  ['Onze site plaatst cookies.', 'Alles accepteren | Alleen wat nodig is accepteren', 'Alleen wat nodig is accepteren'],
  ['We use cookies to see who reads what.', 'Allow | Just this once', undefined],
  ['Nous utilisons des cookies.', 'Tout me va | Juste ce qu’il faut', 'Juste ce qu’il faut'],
  // Some have words of their own for it, or none.
  [
    'Ein paar Krümel\nWir speichern, was die Seite braucht, und zählen gern mit, wie viele uns besuchen.',
    'Alle annehmen | Nur notwendige',
    'Nur notwendige',
  ],
  ['Before you read on', 'Only necessary | Settings | Accept all', 'Only necessary'],
  ['Bienvenue', 'Continuer sans accepter | Tout accepter', 'Continuer sans accepter'],
  ['Tu privacidad', 'Aceptar todas | Solo necesarias', 'Solo necesarias'],
  ['隐私', '全部接受 | 仅必要', '仅必要'],
])('a wall is left by the way that refuses: %s', (text, labels, refusal) => {
  const page = pageWith(text, labels)
  // Where a row has no refusal, nothing at all may be pressed. “OK | Manage choices” must not end
  // in “OK”, and “Ablehnen und abonnieren” must not pass for a refusal, as it costs 3,99 € a
  // month.
  expect(lvAutoGate5(page)?.label).toBe(refusal)
  // Finds the button that agrees by its place: the last one if the refusal comes first, and
  // otherwise the first. “Only necessary | Settings | Accept all” gives “Accept all”. A new row
  // therefore needs its consent at one end, never in the middle with the refusal before it.
  const yes = page.elements[refusal === page.elements[0]!.text ? page.elements.length - 1 : 0]!
  // toContain compares objects by identity, so consentsOn has to return the page's own elements
  // and not copies of them. Other buttons may be in the list as well.
  expect(consentsOn(page)).toContain(yes)
  // The refusal must not be among the consents, even where it contains the word for agreeing, as
  // “Continuer sans accepter” and “Nicht zustimmen” do.
  if (refusal) expect(consentsOn(page).map(({ text }) => text)).not.toContain(refusal)
})

// What only looks like one, with what may be pressed there by itself.
test.each([
  ['Ann invites you to her team\nCookie policy', 'Accept | Decline', undefined],
  ['12 people want to join Lake Runners\nPrivacy policy', 'Approve all | Reject all', undefined],
  ['Bewerbungen (4)\nDatenschutz · Cookies', 'Alle einladen | Alle ablehnen', undefined],
  ['Wir backen 200 Cookies für das Fest. Hilfst du mit?', 'Bin dabei | Nein danke', undefined],
  ['Frau Meier möchte, dass ihre Daten gelöscht werden.', 'Freigeben | Ablehnen', undefined],
  ['Tom möchte dein Profil sehen und dir folgen.', 'Bestätigen | Ablehnen', undefined],
  ['Delete this draft?', 'OK | Cancel', undefined],
  ['Möchtest du dein Abo wirklich kündigen?', 'Weiter | Abbrechen', undefined],
  ['By continuing you agree that we share your data with partners.', 'Continue', undefined],
  ['En continuant, vous acceptez nos conditions.', 'Continuer', undefined],
  ['Do you want to leave the group?', 'Okay', undefined],
  ['Tu solicitud se enviará al ayuntamiento.\n¿Es todo correcto?', 'Continuar', undefined],
  ['Incoming call from Tom', 'Accept | Decline', undefined],
  ['Partner gesucht: Lea braucht noch jemanden zum Tanzen.', 'Zusagen | Lieber nicht', undefined],
  ['La mairie vous propose un rendez-vous lundi à 9 heures.', 'Accepter | Refuser', undefined],
  ['Welcome to Harbour\nFind a boat near you.', 'Get started', 'Get started'],
  ['Neu: Dunkelmodus\nSo funktioniert es.', 'Verstanden', 'Verstanden'],
  ['Turn on notifications so that you miss nothing.', 'Allow | Not now', 'Not now'],
  ['¿Quieres recibir avisos?', 'Sí | Ahora no', 'Ahora no'],
  ['Bienvenido a Puerto\nAsí funciona.', 'Siguiente', 'Siguiente'],
  ['欢迎使用港湾', '开始使用', '开始使用'],
  ['This recipe makes 24 cookies. Use butter, not oil, and bake them for 12 minutes.', 'Next', undefined],
  [
    'Impressum Datenschutz Cookies Kontakt\nAnna möchte die Schicht am Montag tauschen.',
    'Annehmen | Ablehnen',
    undefined,
  ],
  ['Team cookies: who wants to bring them on Friday?', 'Me | Decline', undefined],
  ['Einwilligung zur Operation: Wir verarbeiten Ihre Daten im Spital.', 'Unterschreiben | Ablehnen', undefined],
  ['Surfkurs: Wir nutzen Bretter von Partnern. Kommst du?', 'Ja | Nein', undefined],
  ['Tracking shows that parcel 12 has arrived. Did you get it?', 'Yes | No', undefined],
  ['Hiermit bestätigen Sie die Bestellung.', 'Weiter', undefined],
  ['4 people want to join.', 'Accept all | Reject all', undefined],
  ['We use cookies to keep your cart.\nSunday hike\nWho is coming?', 'All of us | Just me', undefined],
  ['We use cookies to keep your cart.\nWhen shall we bring the box?', 'All days | Only Fridays', undefined],
  ['Your membership begins today.', 'Accept all terms | Accept only the required terms', undefined],
  ['会员注册', '全部同意 | 仅同意必要条款', undefined],
  ['Extras for your trip', 'Only what is necessary | Everything for 29 €', undefined],
  ['Insurance for your trip', 'Accept the offer | Continue without accepting it', undefined],
  ['This app wants to see your files.', 'Allow all | Only the necessary ones', undefined],
])('what is no wall is not answered like one: %s', (text, labels, pressed) => {
  const page = pageWith(text, labels)
  // Undefined means that the choice is left alone, since “Decline” would turn down Ann's
  // invitation, and “Continue” would share data. A label is expected only where pressing it
  // commits to nothing: “Get started” on a welcome, or “Not now” rather than “Allow” when
  // notifications are offered. The word “cookies” in a footer or a recipe changes none of this.
  expect(lvAutoGate5(page)?.label).toBe(pressed)
})

// Nobody is asked whether they agree to it.
test.each([
  ['Damit unsere Seite funktioniert, verwenden wir Cookies.', 'Verstanden'],
  ['Wir setzen Cookies ein. Details findest du im Datenschutz.', 'Verstanden'],
  ['This site uses cookies to keep you signed in.', 'Got it | Learn more'],
  ['This website uses cookies.', 'OK | Cookie policy'],
  ['Diese Seite verwendet Cookies. Mehr erfahren', 'OK'],
  ['Ce site utilise des cookies pour garder votre panier.', 'OK | En savoir plus'],
  ['Questo sito usa i cookie.', 'OK'],
  ['Este sitio usa cookies para funcionar.', 'Entendido'],
  ['Deze site gebruikt cookies om te werken.', 'Prima'],
  ['Tämä sivu käyttää evästeitä toimiakseen.', 'Selvä'],
])('a notice that leaves no choice is no wall: %s', (text, labels) => {
  const page = pageWith(text, labels)
  // The line to the walls above is thin. “Verstanden” is a consent there, where the cookies
  // measure advertising, but not here, where they merely make the page work. “OK” beside
  // “Einstellungen” is one too, as settings offer a choice, while “OK” beside “Cookie policy” only
  // leads to more reading.
  expect([consentsOn(page), cookieWall(page)]).toEqual([[], null])
})

test('a button of the page below a banner belongs to the page', () => {
  // Thirty lines keep the banner and the invitation well apart, so that nearness cannot join them.
  const news = Array.from({ length: 30 }, (_, place) => `News number ${place} of the lake`).join('\n')
  // The last line has a “Decline” and an “Accept” that would fit a cookie wall by their words
  // alone. They answer Ann.
  const text = `We use cookies to measure our ads.\nAccept all Settings\n${news}\nAnn invites you\nJoin Decline Accept`
  const page = pageOf(text, {
    elements: controls('button Accept all', 'button Settings', 'button Join', 'button Decline', 'button Accept'),
  })
  // The banner offers only “Accept all” and “Settings”, so there is no refusal to press. Taking
  // the “Decline” further down would turn the invitation away.
  expect(lvAutoGate5(page)).toBe(null)
  // Only the first element agrees to cookies. The “Accept” at the end has to stay out, or it would
  // be treated as part of the banner.
  expect(consentsOn(page)).toEqual([page.elements[0]])
})

test('takes no long time for any page', () => {
  const element = controls('button OK')[0]!
  // Copies of one button that differ only in their number. With 400 of the same label, work that
  // grows with the square of the buttons shows up in the time.
  const elements = Array.from({ length: 400 }, (_, i) => ({ ...element, i }))
  // The page is built anew for each text, while the buttons are shared. The pieces of text are
  // beginnings of a notice, or words that occur in one, so that the search has much to try and
  // little to find.
  expectQuick((text) => cookieWall(pageOf(text, { elements })), ['We use cookies ', 'ok cookies ', 'use ', 'no '])
})
