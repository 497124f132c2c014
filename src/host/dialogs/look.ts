/**
 * Holds the style and the key handling that `renderStep` puts into each dialog page, for pickers
 * and message boxes alike. Its policy admits only blocks with the page's nonce, so `style`
 * attributes and `onclick` handlers in the markup would have no effect. In the picker, the fixed
 * height and `min-height: 0` make the list scroll by itself while the buttons below stay in view.
 */
export const DIALOG_STYLE = `
:root { color-scheme: dark; font: 14px/1.5 system-ui, sans-serif; background: #0e1117; color: #e9ebf1 }
* { box-sizing: border-box }
body { margin: 0 }
main { display: flex; flex-direction: column; gap: 12px; padding: 20px }
h1 { margin: 0; font-size: 16px; line-height: 1.35 }
p { margin: 0; white-space: pre-wrap; overflow-wrap: anywhere }
.detail { color: #aeb6c6 }
.kind { border-left: 3px solid #7cb2f8; padding-left: 14px; display: grid; gap: 8px }
.kind.warning { border-color: #f4a261 }
.kind.error, .error { border-color: #f58b84 }
.error { color: #f58b84 }
.row { display: flex; gap: 8px; align-items: center; flex-wrap: wrap }
.end { justify-content: flex-end }
.grow { flex: 1 }
a { color: inherit; text-decoration: none }
button, .button, input[type=text] { font: inherit; color: inherit; background: #1a1f2a; border: 1px solid #2b3241; border-radius: 6px; padding: 6px 14px; min-height: 34px }
input[type=text] { width: 100%; min-width: 0; padding-inline: 10px }
button:hover, .button:hover { background: #212735 }
button.main { background: #e2b569; border-color: #e2b569; color: #171003; font-weight: 600 }
button.main:hover { background: #f3cf91 }
:focus-visible { outline: 2px solid #e2b569; outline-offset: 2px }
.picker { height: 100vh }
.picker form.choose { display: flex; flex-direction: column; gap: 12px; flex: 1; min-height: 0 }
ul { list-style: none; margin: 0; padding: 4px; flex: 1; overflow: auto; border: 1px solid #2b3241; border-radius: 6px; background: #080a0f }
li { display: flex; align-items: center }
li a { flex: 1; padding: 4px 10px; border-radius: 4px; overflow-wrap: anywhere }
li a:hover { background: #212735 }
.empty { padding: 12px; color: #aeb6c6 }
`

/**
 * Backslashes are doubled because this is a template string: the page receives `\d`. Control+C and
 * the like pass, while Control+R and F5 are stopped. The arrow keys move through the rows of a
 * list and are left alone where there is none. With no row focused `at` is -1, so Down gives 0 and
 * Up gives -2, held at 0: both reach the first row. On the last of five rows Down gives 5, held at
 * 4.
 */
export const DIALOG_SCRIPT = `
addEventListener('keydown', (event) => {
  if (event.key === 'Escape') {
    // By itself the key would stop the page from loading.
    event.preventDefault()
    location.assign('/cancel')
  }
  // Here the browser's own keys have nothing to do but edit text.
  const isCommand = (event.ctrlKey || event.metaKey) && !/^[acvxyz]$|^(Arrow|Back|Home|End)/i.test(event.key)
  if (isCommand || /^F\\d+$/.test(event.key)) event.preventDefault()
  if (event.altKey && event.key === 'ArrowUp') document.querySelector('[data-up]')?.click()
  if (event.altKey || !/^Arrow(Up|Down)$/.test(event.key)) return
  const rows = [...document.querySelectorAll('li a')]
  if (rows.length === 0) return
  event.preventDefault()
  const at = rows.indexOf(document.activeElement)
  const next = event.key === 'ArrowDown' ? at + 1 : at - 1
  rows[Math.max(0, Math.min(rows.length - 1, next))].focus()
})
`
