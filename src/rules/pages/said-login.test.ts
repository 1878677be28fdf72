/*
 * Checks which user name is read out of a message whose password has already been struck out. Rows
 * pair a message with the name it signs in, in several languages and layouts, and the last four
 * hold no name and expect an empty string.
 */
import { expect, test } from 'vitest'
import { userBeside } from '#rules/pages/said-login'

test.each([
  ['log me in at parkkarte.example, user annl, PW is ••••••', 'annl'],
  ['club.example login: ann pw: ••••••, whats my balance', 'ann'],
  ['login club.example user ann pass ••••••', 'ann'],
  ['kannst du parkkarte.example mit annl und •••••• öffnen', 'annl'],
  ['sign in to club.example (ann / ••••••) and tell me my points', 'ann'],
  ['parkkarte.example\nannl\n••••••', 'annl'],
  ['log into club.example as ann with ••••••', 'ann'],
  ['log into club.example as user ann with password ••••••', 'ann'],
  ['entra en club.example como usuario ana con la clave ••••••', 'ana'],
  ['log into club.example as user_5 with ••••••', 'user_5'],
  ['connecte-toi à parking.example, identifiant annl, mdp ••••••', 'annl'],
  ['entra en club.example con el usuario ana y la clave ••••••', 'ana'],
  ['帮我登录 club.example，账号ann，密码••••••', 'ann'],
  ['club.example, ann@lee.example, password ••••••', 'ann@lee.example'],
  ['sign in to library.example as j.miller with password ••••••', 'j.miller'],
  ['mi usuario en club.example es marta y la contraseña es ••••••', 'marta'],
  ['log in at club.example, user name ann, password ••••••', 'ann'],
  ['用lihua和密码••••••登录club.example', 'lihua'],
  ['login for club.example: ann, pw: ••••••. With the new tariff, what do I pay?', 'ann'],
  ['log in at club.example as ann, password ••••••, and send the list to tom@lee.example', 'ann'],
  ['Open club.example, my password is ••••••', ''],
  ['oops, ••••••', ''],
  ['melde dich bei club.example mit meinem Passwort •••••• an', ''],
  ['entra en club.example con mi clave ••••••', ''],
])('“%s” signs in “%s”', (text, name) => expect(userBeside(text)).toBe(name))
