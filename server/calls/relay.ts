// The rooms of the running calls: who is in them, what they publish, and what they say to each other. Speaks the
// protocol of the interface's media library.
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import {
  type DataPacket,
  DisconnectReason,
  LeaveRequest,
  LeaveRequest_Action,
  type ParticipantInfo,
  ParticipantInfo_State,
  ParticipantUpdate,
  Pong,
  RequestResponse,
  SignalRequest,
  SignalResponse,
  SignalTarget,
  TrackPublishedResponse,
} from '@livekit/protocol'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Database } from '../database'
import { mostUnread } from '../live'
import type { Tokens } from '../tokens'
import { hearDevice, speakToDevice, type Tell, type Track } from './media'
import { type Pass, readPass, signPass } from './pass'
import { participant, qualityOf, silentMs, trackOf, welcomeTo } from './told'

/**
 * `info` is one object that the seat keeps changing, so whoever sits down later is welcomed with
 * its state of that moment.
 */
type Seat = {
  id: string
  info: ParticipantInfo
  tracks: Set<Track>
  tell: Tell
  speaker: ReturnType<typeof speakToDevice>
  leave: (reason: DisconnectReason) => void
}
/**
 * Seats go by the identity in the pass, not by their own id, so a device that connects again
 * replaces its older line.
 */
type Room = {
  seats: Map<string, Seat>
  /** With those who are about to sit down: the room stays as long as there are any. */
  lines: number
  /** What a device said of itself outlives its line. */
  attributes: Map<string, Record<string, string>>
}

/**
 * A pass lasts 300 seconds, so with a new one every 120 a connected device holds one with about
 * three minutes left.
 */
const renewMs = 120_000
const qualityMs = 5000
const longestAttributes = 2000
const longestName = 200

/** Its new pass names the key that it has now; that it gave up sealing stays. */
function attributesOf({ attributes }: Pass, said: Record<string, string> = {}) {
  // What the device said earlier gives way to the pass, except for a sealing that it gave up. With
  // `{ e2ee: 'off', dk: '1', x: 'y' }` said and a pass of `{ e2ee: F, dk: '2' }` the result is `{
  // x: 'y', dk: '2', e2ee: 'off' }`. The old `dk` is dropped even if the pass names none.
  const { e2ee, dk: _, ...others } = said
  const gaveUp = e2ee === 'off' || e2ee === 'plain'
  return { ...others, ...attributes, ...(gaveUp && { e2ee }) }
}

/**
 * Rooms live in memory alone. `connect` reads the pass, `welcome` prepares a seat with `sit` and
 * asks the database for it, and `enter` then shows it to the room. However a line ends, `leave`
 * clears up after it.
 */
export function openRelay({ own, as }: Database, tokens: Tokens) {
  // A crowded call's description is half as long; one of a megabyte may keep everybody waiting until it is read.
  const server = new WebSocketServer({ noServer: true, maxPayload: 256 * 1024 })
  const rooms = new Map<string, Room>()
  /** By the id of the seat, from before its right to it is known. */
  const leaving = new Map<string, Seat['leave']>()
  // Counts over all rooms, so no two tracks of this relay share an id.
  let last = 0

  // Prepares a seat without putting it into the room: until `enter` the others neither see nor
  // hear it.
  function sit(socket: WebSocket, pass: Pass) {
    const id = `PA_${crypto.randomUUID()}`
    const room = rooms.get(pass.call) ?? { seats: new Map(), lines: 0, attributes: new Map() }
    rooms.set(pass.call, room)
    // Counted before the database is asked. Otherwise the room could be deleted during that wait,
    // and the next to come would get a second room for the same call.
    room.lines += 1

    // A device that doesn't read what it is sent loses its line instead of filling the memory.
    // After `terminate` the socket is no longer open, so the message isn't sent either.
    const tell: Tell = message => {
      if (socket.bufferedAmount > mostUnread) socket.terminate()
      if (socket.readyState === socket.OPEN) socket.send(new SignalResponse({ message }).toBinary())
    }
    const tracks = new Set<Track>()
    const info = participant(id, pass, attributesOf(pass, room.attributes.get(pass.identity)))
    const others = () => [...room.seats.values()].filter(seat => seat.id !== id)

    // Sends the whole description of this device, with its tracks as they are now, to the others
    // but not to itself.
    function show() {
      info.tracks = [...tracks].map(track => track.info)
      const update = new ParticipantUpdate({ participants: [info] })
      for (const other of others()) other.tell({ case: 'update', value: update })
    }

    const hearer = hearDevice(tell, {
      published(track) {
        tracks.add(track)
        show()
        for (const other of others()) other.speaker.take(id, track)
      },
      ended(track) {
        tracks.delete(track)
        show()
        for (const other of others()) other.speaker.drop(track)
      },
      said(packet: DataPacket, lossy) {
        // The sender's names are overwritten with those of the seat, so no device can speak as
        // another. A user packet carries them a second time inside.
        packet.participantSid = id
        packet.participantIdentity = pass.identity
        if (packet.value.case === 'user') {
          packet.value.value.participantSid = id
          packet.value.value.participantIdentity = pass.identity
        }
        const bytes = Buffer.from(packet.toBinary())
        for (const other of others()) other.speaker.say(bytes, lossy)
      },
    })
    const speaker = speakToDevice(tell)
    // The line may break long after the pass ran out.
    const renewal = setInterval(() => tell({ case: 'refreshToken', value: signPass(tokens, pass) }), renewMs)

    // While there is no figure for the loss nothing is sent. Otherwise everybody seated learns the
    // grade, the device itself included.
    const grading = setInterval(() => {
      const loss = hearer.loss()
      if (loss === null) return
      const value = qualityOf(id, loss)
      for (const seat of room.seats.values()) seat.tell({ case: 'connectionQuality', value })
    }, qualityMs)

    let gone = false
    // Closing the socket brings `leave` about again through its `close` event. `gone` makes the
    // first reason stand and the line be counted off once.
    function leave(reason: DisconnectReason) {
      if (gone) return
      gone = true
      clearInterval(renewal)
      clearInterval(grading)
      const action = LeaveRequest_Action.DISCONNECT
      tell({ case: 'leave', value: new LeaveRequest({ reason, action, canReconnect: false }) })
      socket.close()
      // A line that was refused, or has been replaced, must not take away the seat that another
      // line of the same device holds.
      if (room.seats.get(pass.identity)?.id === id) room.seats.delete(pass.identity)
      room.lines -= 1
      if (!room.lines) rooms.delete(pass.call)
      // The tracks are taken from the others' speakers before the set is emptied; `show` then
      // tells of a device that is disconnected and has none.
      for (const track of tracks) for (const other of others()) other.speaker.drop(track)
      tracks.clear()
      info.state = ParticipantInfo_State.DISCONNECTED
      info.disconnectReason = reason
      show()
      void hearer.line.close().catch(() => {})
      void speaker.close().catch(() => {})
      leaving.delete(id)
      give()
    }
    // `enter` asks for this again if the seat was left while `take_seat` was still running, as the
    // first deletion may have come too early.
    const give = () =>
      void own(query => query('delete from app.call_seats where id = $1', [id])).catch(console.error)
    leaving.set(id, leave)

    function enter() {
      // It left before it had come.
      if (gone) return give()
      // The device's older line must go before the welcome, or `others` would list it as another
      // participant.
      room.seats.get(pass.identity)?.leave(DisconnectReason.DUPLICATE_IDENTITY)
      tell({
        case: 'join',
        value: welcomeTo(
          pass.call,
          info,
          others().map(other => other.info),
        ),
      })
      room.seats.set(pass.identity, { id, info, tracks, tell, speaker, leave })
      show()
      // Tracks published from now on come through `published`. Nothing is awaited between sitting
      // down and this loop, so none slips through between the two.
      for (const other of others()) for (const track of other.tracks) speaker.take(other.id, track)
      speaker.start()
    }

    // What fails in here rejects the promise, and `welcome` then ends the line. Kinds that aren't
    // named are passed over.
    async function hear({ message: { case: kind, value } }: SignalRequest) {
      switch (kind) {
        case 'offer':
          return hearer.offer(value)
        case 'answer':
          return speaker.answer(value)
        case 'trickle': {
          const { line } = value.target === SignalTarget.PUBLISHER ? hearer : speaker
          return line.addIceCandidate(JSON.parse(value.candidateInit))
        }
        case 'addTrack': {
          const { cid, name, stream } = value
          if (Math.max(cid.length, name.length, stream.length) > longestName) return
          const track = trackOf(value, `TR_${++last}`)
          hearer.announce(cid, track)
          return tell({ case: 'trackPublished', value: new TrackPublishedResponse({ cid, track }) })
        }
        case 'mute': {
          // Looks among the device's own tracks, so it can't mute those of others.
          const track = [...tracks].find(each => each.info.sid === value.sid)
          if (track) track.info.muted = value.muted
          return show()
        }
        case 'updateMetadata': {
          // Keys that aren't mentioned stay, and count towards the limit. What is too long is
          // dropped without an answer.
          const attributes = { ...info.attributes, ...value.attributes }
          if (JSON.stringify(attributes).length > longestAttributes) return
          info.attributes = attributes
          room.attributes.set(pass.identity, attributes)
          tell({ case: 'requestResponse', value: new RequestResponse({ requestId: value.requestId }) })
          // `show` leaves out the device itself, which therefore gets its new attributes here.
          tell({ case: 'update', value: new ParticipantUpdate({ participants: [info] }) })
          return show()
        }
        case 'pingReq':
          return tell({
            case: 'pongResp',
            value: new Pong({ lastPingTimestamp: value.timestamp, timestamp: BigInt(Date.now()) }),
          })
        case 'ping':
          return tell({ case: 'pong', value: BigInt(Date.now()) })
        case 'leave':
          return leave(DisconnectReason.CLIENT_INITIATED)
      }
    }

    return { id, enter, hear, leave }
  }

  async function welcome(socket: WebSocket, pass: Pass) {
    const seat = sit(socket, pass)
    // Starts anew with each message. With a ping every 5 seconds, two lost in a row don't yet end
    // the line.
    let silence = setTimeout(() => socket.terminate(), silentMs)
    socket.on('error', () => {})
    socket.on('close', () => {
      clearTimeout(silence)
      seat.leave(DisconnectReason.SIGNAL_CLOSE)
    })
    socket.on('message', data => {
      clearTimeout(silence)
      silence = setTimeout(() => socket.terminate(), silentMs)
      // The promise also catches what `fromBinary` throws, so an unreadable message ends this line
      // and not the process.
      new Promise<void>(resolve => {
        resolve(seat.hear(SignalRequest.fromBinary(new Uint8Array(data as Buffer))))
      }).catch(() => socket.terminate())
    })
    try {
      // Listeners are in place before this wait, so messages that come meanwhile are heard. A
      // refusal leaves the seat without it having entered.
      await as(pass, query => query('select app.take_seat($1, $2)', [pass.call, seat.id]))
      seat.enter()
    } catch {
      seat.leave(DisconnectReason.ROOM_DELETED)
    }
  }

  return {
    connect(message: IncomingMessage, socket: Duplex, head: Buffer) {
      const query = new URL(message.url ?? '/', 'http://localhost').searchParams
      const pass = readPass(tokens, query.get('access_token') ?? '')
      if (!pass) return socket.end('HTTP/1.1 401 Unauthorized\r\n\r\n')
      server.handleUpgrade(message, socket, head, opened => void welcome(opened, pass))
    },
    /** The seat was taken away: its call is over, or the person may no longer be in it. */
    endSeat: (id: string) => leaving.get(id)?.(DisconnectReason.ROOM_DELETED),
    /** As when everybody's network fails. */
    cut() {
      // Nobody is told `leave` beforehand; the `close` event of each socket clears its seat.
      for (const socket of server.clients) socket.terminate()
    },
  }
}

export type Relay = ReturnType<typeof openRelay>
