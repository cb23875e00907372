// A room in which pages send each other voice and pictures directly. It draws nothing.

/** How often the loudness is measured, in ms, and from which share of full loudness somebody speaks. */
const LISTEN_EVERY = 250;
const SPEECH = 0.02;

/** The kinds of media. Each has a line of its own to every other page, in this order, even if it isn't used. */
const kinds = {
  voice: { media: 'audio', ask: () => navigator.mediaDevices.getUserMedia({ audio: true }) },
  screen: { media: 'video', ask: () => navigator.mediaDevices.getDisplayMedia() },
  camera: { media: 'video', ask: () => navigator.mediaDevices.getUserMedia({ video: true }) },
};
const names = Object.keys(kinds);

/**
 * A page's place in a room. It takes a web socket for which the server has called `takeSeat`. It sends "change"
 * when people or what they do have changed, and "close" when the server has ended the room.
 */
export class Room extends EventTarget {
  /** The seats of all pages, each as `{ id, name, speaks, shares, films }`. */
  seats = [];
  ownId = 0;
  /** The streams that this page sends, by kind. */
  own = {};
  #socket;
  /** By seat: the connection, and the streams that are received, by kind. */
  #peers = new Map();
  #speaks = false;

  constructor(socket) {
    super();
    this.#socket = socket;
    socket.addEventListener('message', ({ data }) => this.#hear(JSON.parse(data)));
    socket.addEventListener('close', () => this.#end());
  }

  streamOf(id, kind) {
    return id === this.ownId ? this.own[kind] : this.#peers.get(id)?.streams[kind];
  }

  /** Starts "voice", "screen" or "camera". Rejects if the browser or the user refuses. */
  async start(kind) {
    const stream = await kinds[kind].ask();
    this.stop(kind);
    this.own[kind] = stream;
    if (this.#socket.readyState > WebSocket.OPEN) return this.stop(kind);
    stream.getTracks()[0].addEventListener('ended', () => this.stop(kind));
    if (kind === 'voice') this.#listenTo(stream);
    this.#publish();
  }

  stop(kind) {
    if (!this.own[kind]) return;
    for (const track of this.own[kind].getTracks()) track.stop();
    delete this.own[kind];
    this.#publish();
  }

  leave() {
    this.#socket.close();
  }

  #publish() {
    for (const { connection } of this.#peers.values()) this.#feed(connection);
    this.#send({
      type: 'state',
      speaks: this.#speaks && 'voice' in this.own,
      shares: 'screen' in this.own,
      films: 'camera' in this.own,
    });
  }

  #feed(connection) {
    for (const [place, line] of connection.getTransceivers().entries()) {
      line.direction = 'sendrecv';
      void line.sender.replaceTrack(this.own[names[place]]?.getTracks()[0] ?? null);
    }
  }

  #listenTo(stream) {
    const sound = new AudioContext();
    const ear = new AnalyserNode(sound);
    sound.createMediaStreamSource(stream).connect(ear);
    const samples = new Float32Array(ear.fftSize);
    const timer = setInterval(() => {
      if (this.own.voice !== stream) {
        clearInterval(timer);
        return void sound.close();
      }
      ear.getFloatTimeDomainData(samples);
      const speaks = samples.some((sample) => Math.abs(sample) > SPEECH);
      if (speaks === this.#speaks) return;
      this.#speaks = speaks;
      this.#publish();
    }, LISTEN_EVERY);
  }

  #send(message) {
    if (this.#socket.readyState === WebSocket.OPEN) this.#socket.send(JSON.stringify(message));
  }

  #hear({ type, own, seats, from, signal }) {
    if (type === 'signal') return void this.#onSignal(from, signal);
    if (type !== 'seats') return;
    [this.ownId, this.seats] = [own, seats];
    for (const id of this.#peers.keys()) if (!seats.some((seat) => seat.id === id)) this.#drop(id);
    for (const { id } of seats) if (id !== own && !this.#peers.has(id)) void this.#connect(id);
    this.dispatchEvent(new Event('change'));
  }

  /** Connects to another page. The newer one of the two makes the offer. */
  async #connect(id) {
    const connection = new RTCPeerConnection();
    const peer = { connection, streams: {}, player: new Audio() };
    this.#peers.set(id, peer);
    connection.onicecandidate = ({ candidate }) =>
      candidate && this.#send({ type: 'signal', to: id, signal: { candidate } });
    connection.ontrack = ({ track, transceiver }) => {
      const kind = names[connection.getTransceivers().indexOf(transceiver)];
      peer.streams[kind] = new MediaStream([track]);
      if (kind === 'voice') play(peer.player, peer.streams.voice);
      this.dispatchEvent(new Event('change'));
    };
    if (id > this.ownId) return;
    for (const { media } of Object.values(kinds)) connection.addTransceiver(media);
    await this.#describe(id, connection);
  }

  async #describe(id, connection) {
    this.#feed(connection);
    await connection.setLocalDescription();
    this.#send({ type: 'signal', to: id, signal: { description: connection.localDescription } });
  }

  async #onSignal(id, { description, candidate }) {
    const connection = this.#peers.get(id)?.connection;
    if (!description) return connection?.addIceCandidate(candidate);
    await connection?.setRemoteDescription(description);
    if (connection && description.type === 'offer') await this.#describe(id, connection);
  }

  #drop(id) {
    this.#peers.get(id).connection.close();
    this.#peers.delete(id);
  }

  #end() {
    for (const id of this.#peers.keys()) this.#drop(id);
    for (const kind of names) this.stop(kind);
    this.seats = [];
    this.dispatchEvent(new Event('close'));
  }
}

/** Plays a stream. If the browser refuses because nobody has touched the page yet, it starts with the first touch. */
function play(player, stream) {
  player.srcObject = stream;
  player.play().catch(() => addEventListener('click', () => player.play().catch(() => {}), { once: true }));
}
