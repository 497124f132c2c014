import { expect, it } from 'vitest'
import { htmlText, textBesideHtml } from './html-text.ts'

it('reads an invoice as it is laid out, without what nobody sees', () => {
  const html = `<!doctype html><html><head><title>Mail</title><style>td > p { color: red }</style></head>
    <body><div style="max-height:0; display: none">Your invoice is here<div>!</div> &zwnj;&nbsp;</div>
    <!--[if mso]><p>For one program</p><![endif]-->
    <table><tr><td><h1>Invoice&nbsp;12</h1><p>Dear <b>D</b>ana,<br>please   pay.</p></td></tr></table>
    <table><tr><th>Item</th><th>Sum</th></tr>
    <tr><td>Clay</td><td>12 &euro;</td></tr></table>
    <ul><li><p>By card</p></li><li>In cash &amp; coins</li></ul>
    <script>alert('<p>')</script><a href="https://pay.example">Pay now</a></body></html>`
  expect(htmlText(html)).toBe(
    'Invoice 12\n\nDear Dana,\nplease pay.\n\nItem · Sum\nClay · 12 €\n\n• By card\n\n• In cash & coins\n\nPay now',
  )
})

it.each([
  ['<p style="display:none">Hidden?<p>Shown', 'Hidden?\n\nShown'],
  ['<table><tr style="display:none"><td>Hidden</table>Shown', 'Shown'],
  ['<td><span style="display:none">Hidden<i></i><td>Hidden</td>Hidden</td>Shown', 'Shown'],
  ['<div>One</div><div><br></div><div>Two</div>', 'One\n\nTwo'],
  ['1 < 2 and &unknown; <', '1 < 2 and &unknown; <'],
  ['<img src="logo.png">', ''],
])('reads %j', (html, words) => {
  expect(htmlText(html)).toBe(words)
})

const notice = 'Your mail program does not support HTML.'
it.each([
  ['', '<p>Pay 12 €', 'Pay 12 €'],
  [notice, '<p>Pay 12 €', `${notice}\n\nPay 12 €`],
  ['Invoice', '<h1>Invoice</h1>Pay 12 € by Friday', 'Invoice\n\nPay 12 € by Friday'],
  ['Hi *Dana*,\n[logo] thanks!', '<p>Hi <b>Dana</b>, thanks!', 'Hi *Dana*,\n[logo] thanks!'],
  [
    'https://meet.example/7',
    '<a href="https://meet.example/7">Join',
    'https://meet.example/7\n\nJoin',
  ],
  [' ', '<img src="all.png">', ''],
  ['word '.repeat(100), '<p>More', 'word '.repeat(100)],
])('reads the text %j beside the HTML %j', (text, html, said) => {
  expect(textBesideHtml(text, html)).toBe(said)
})

it.each([
  '<div>',
  '<b>x',
  '<i></b>',
  '<table><td>',
  '<',
  '<a "',
  '&',
  '<!--',
  '<script>',
  ' x',
  '</p>',
])('reads a long row of %j in one walk', (piece) => {
  const html = piece.repeat(1_000_000 / piece.length)
  expect(htmlText(html).length).toBeLessThanOrEqual(html.length)
})
