// Runs in the phone page: one WebRTC peer per call, and the small protocol of exchange.ts.
const ENDINGS = {
  ended: 'The call has ended',
  missed: 'Nobody answered',
  declined: 'The call was declined',
  forwarded: 'The call was forwarded to another number',
  voicemail: 'You left a voicemail',
  ai: 'The AI receptionist took the call',
}

const field = (id) => document.getElementById(id)
const speaker = document.querySelector('audio')
let socket
let call = null

function show(status, ...buttons) {
  field('status').textContent = status
  for (const id of ['call', 'answer', 'hangup']) field(id).hidden = !buttons.includes(id)
  for (const select of document.querySelectorAll('select')) select.disabled = !buttons.includes('call')
}

const send = (message) => socket.send(JSON.stringify(message))

async function voiceOf(context) {
  const { value } = field('voice')
  if (value === 'microphone') return navigator.mediaDevices.getUserMedia({ audio: true })
  const output = new MediaStreamAudioDestinationNode(context)
  const tone = new OscillatorNode(context, { frequency: Number(value) })
  tone.connect(new GainNode(context, { gain: 0.1 })).connect(output)
  tone.start()
  return output.stream
}

/** Says whether any sound has arrived in the last second and a half. */
function listen(own, stream) {
  speaker.srcObject = stream
  const analyser = new AnalyserNode(own.context, { fftSize: 4096 })
  own.context.createMediaStreamSource(stream).connect(analyser)
  const samples = new Float32Array(analyser.fftSize)
  let heardAt = 0
  own.meter = setInterval(() => {
    analyser.getFloatTimeDomainData(samples)
    if (!speaker.muted && samples.some((sample) => Math.abs(sample) > 0.01)) heardAt = Date.now()
    field('hearing').textContent = Date.now() - heardAt < 1500 ? 'You hear the practice' : 'Silence'
  }, 50)
}

/** Sends the offer, or the answer to `offer`, once it holds all its candidates. */
async function negotiate(message, offer) {
  const peer = new RTCPeerConnection()
  const own = (call = { peer, context: new AudioContext() })
  peer.addEventListener('track', ({ streams }) => listen(own, streams[0]))
  const gathered = new Promise((resolve) => peer.addEventListener('icecandidate', (ice) => ice.candidate || resolve()))
  try {
    own.voice = await voiceOf(own.context)
    peer.addTrack(own.voice.getAudioTracks()[0], own.voice)
    if (offer) await peer.setRemoteDescription({ type: 'offer', sdp: offer })
    await peer.setLocalDescription()
    await Promise.race([gathered, new Promise((resolve) => setTimeout(resolve, 1000))])
    if (call === own) send({ ...message, sdp: peer.localDescription.sdp })
  } catch (error) {
    if (call === own) hangUp(`The call failed: ${error.message}`)
  }
}

function finish(status) {
  call?.peer?.close()
  void call?.context?.close()
  call?.voice?.getTracks().forEach((track) => track.stop())
  clearInterval(call?.meter)
  call = null
  speaker.muted = false
  field('hearing').textContent = field('digits').textContent = ''
  show(status, 'call')
}

function hangUp(status) {
  send({ type: 'hangup' })
  finish(status)
}

const onMessage = {
  ringing({ from, to, sdp }) {
    call = { offer: sdp }
    show(`${from} is calling ${to}`, 'answer', 'hangup')
  },
  answered({ sdp }) {
    void call?.peer.setRemoteDescription({ type: 'answer', sdp })
    show('Connected', 'hangup')
  },
  held({ held }) {
    speaker.muted = held
    call.voice.getAudioTracks()[0].enabled = !held
    show(held ? 'On hold' : 'Connected', 'hangup')
  },
  music: ({ on }) => on && speaker.muted && show('On hold, with music', 'hangup'),
  digit: ({ digit }) => (field('digits').textContent = `${field('digits').textContent || 'Keys pressed: '}${digit}`),
  ended: ({ how }) => call && finish(ENDINGS[how]),
}

function connect() {
  socket?.close()
  const { switch: switchUrl } = document.querySelector('main').dataset
  const own = (socket = new WebSocket(`${switchUrl}/phone?number=${encodeURIComponent(field('number').value)}`))
  show('Connecting…')
  own.addEventListener('open', () => show('Ready', 'call'))
  own.addEventListener('close', () => socket === own && show('The stand-in has stopped. Reload this page.'))
  own.addEventListener('message', ({ data }) => {
    const message = JSON.parse(data)
    onMessage[message.type](message)
  })
}

field('number').addEventListener('change', connect)
field('hangup').addEventListener('click', () => hangUp('You hung up'))
field('call').addEventListener('click', () => {
  show('Calling…', 'hangup')
  void negotiate({ type: 'call', to: field('line').value })
})
field('answer').addEventListener('click', () => {
  show('Connected', 'hangup')
  void negotiate({ type: 'answer' }, call.offer)
})
connect()
