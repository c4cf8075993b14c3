/*
 * Builds the chat page as one string of markup, style and script, with all decryption done in the
 * browser. The script reads the key from the link's fragment, then polls /visit and shows each
 * message it has not shown before. Sending runs the other way: a photo is encrypted and uploaded
 * first, then the payload that names it is encrypted and posted. The form doubles as the state of
 * the chat: it is hidden until the key has loaded and again after a 410, and a hidden form also
 * ends the polling.
 */
import { htmlPage } from '#standin/htmlPage.ts'

/**
 * The script uses a message's direction as the class of its bubble, so .provider and .patient must
 * keep those names. The middle grid row takes the height left over, which lets the log scroll
 * while the form stays in view.
 */
const STYLE = `
  main { display: grid; grid-template-rows: auto 1fr auto; gap: 1rem; max-width: 30rem; height: 100vh; margin: auto; padding: 1.25rem; }
  [role='log'] { display: flex; flex-direction: column; gap: 0.4rem; overflow-y: auto; }
  [role='log'] > div { max-width: 80%; padding: 0.5rem 0.8rem; border-radius: 16px; white-space: pre-wrap; overflow-wrap: anywhere; }
  .provider { align-self: start; background: var(--surface); }
  .patient { align-self: end; background: var(--soft-tint); }
  img { display: block; max-width: 100%; border-radius: 10px; }
  form[hidden] { display: none; }
`

/**
 * This must run as a module, because it awaits the key at top level. /visit returns the whole
 * history each time, so shown keeps a message from appearing twice; its id is noted before
 * decryption, so an unreadable message is reported once and does not hold up later ones. The next
 * poll is set only after the last has finished, which keeps bubbles in order. size_bytes counts
 * the encrypted bytes: a photo of 1000 bytes asks for 1016, the tag included. A backslash or a
 * dollar sign with a brace would be read by the outer template string.
 */
const SCRIPT = `
  const here = location.pathname
  const [log, form, problem] = ['[role=log]', 'form', '[role=alert]'].map((selector) => document.querySelector(selector))
  const shown = new Set()
  const post = async (path, body) => {
    const response = await fetch(here + path, { method: 'POST', body: JSON.stringify(body ?? {}) })
    if (response.status === 410) form.hidden = true
    if (!response.ok) throw new Error(form.hidden ? 'This chat has ended.' : 'That didn’t work. Try again.')
    return response.json()
  }
  const report = (error) => (problem.textContent = error.message)

  const key = await (async () => {
    const raw = Uint8Array.fromBase64(new URLSearchParams(location.hash.slice(1)).get('k'), { alphabet: 'base64url' })
    return crypto.subtle.importKey('raw', raw, 'AES-GCM', false, ['encrypt', 'decrypt'])
  })().catch(() => null)
  const decrypt = (iv, bytes) => crypto.subtle.decrypt({ name: 'AES-GCM', iv: Uint8Array.fromBase64(iv) }, key, bytes)
  async function encrypt(plain) {
    const iv = crypto.getRandomValues(new Uint8Array(12))
    return { iv: iv.toBase64(), bytes: new Uint8Array(await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, plain)) }
  }

  async function show({ message_id, session_id, direction, ciphertext, nonce }) {
    if (shown.has(message_id)) return
    shown.add(message_id)
    const payload = JSON.parse(new TextDecoder().decode(await decrypt(nonce, Uint8Array.fromBase64(ciphertext))))
    const bubble = Object.assign(document.createElement('div'), { className: direction, textContent: payload.body ?? '' })
    if (payload.type === 'image') {
      const stored = await fetch('/storage/' + session_id + '/' + payload.blob_id)
      const photo = new Blob([await decrypt(payload.iv, await stored.arrayBuffer())], { type: payload.mime })
      bubble.prepend(Object.assign(new Image(), { src: URL.createObjectURL(photo), alt: payload.name }))
    }
    log.append(bubble)
    bubble.scrollIntoView()
  }

  async function follow() {
    try {
      for (const message of (await post('/visit')).messages) await show(message)
    } catch (error) {
      report(error)
    }
    if (!form.hidden) setTimeout(follow, 500)
  }

  // The file goes as it is, location and all: removing that is Kivo's job.
  async function upload(file) {
    const { width, height } = await createImageBitmap(file)
    const { iv, bytes } = await encrypt(await file.arrayBuffer())
    const { blob_id, upload_url } = await post('/upload-url', { size_bytes: bytes.length })
    await fetch(upload_url, { method: 'PUT', body: bytes })
    return { type: 'image', blob_id, iv, mime: file.type, size: file.size, width, height, name: file.name }
  }

  async function send(body, file) {
    if (!body && !file) return
    const payload = { type: 'text', body, ...(file && (await upload(file))) }
    const { iv, bytes } = await encrypt(new TextEncoder().encode(JSON.stringify(payload)))
    await post('/send', { message_id: crypto.randomUUID(), ciphertext: bytes.toBase64(), nonce: iv })
    form.reset()
    problem.textContent = ''
  }

  form.onsubmit = (event) => {
    event.preventDefault()
    send(form.elements.body.value.trim(), form.elements.photo.files[0]).catch(report)
  }
  form.hidden = !key
  if (key) follow()
  else problem.textContent = 'This link is incomplete. Open it again from the invite.'
`

/** The client's side of a secure chat. */
export const secureClientPage = htmlPage(
  'Secure chat',
  `<main>
    <header><h1>Secure chat</h1><p>Only you and the practice can read this.</p><p role="alert"></p></header>
    <div role="log" aria-label="Messages"></div>
    <form hidden>
      <label>Message<input name="body" autocomplete="off"></label>
      <label>Photo<input name="photo" type="file" accept="image/jpeg,image/png"></label>
      <button class="main">Send</button>
    </form>
  </main><script type="module">${SCRIPT}</script>`,
  STYLE,
)
