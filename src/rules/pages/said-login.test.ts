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
  ['connecte-toi à parking.example, identifiant annl, mdp ••••••', 'annl'],
  ['entra en club.example con el usuario ana y la clave ••••••', 'ana'],
  ['帮我登录 club.example，账号ann，密码••••••', 'ann'],
  ['club.example, ann@lee.example, password ••••••', 'ann@lee.example'],
  ['Open club.example, my password is ••••••', ''],
])('“%s” signs in “%s”', (text, name) => expect(userBeside(text)).toBe(name))
