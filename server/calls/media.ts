// The relay's two media lines with each device: one hears what the device publishes, the other brings it what the
// others publish. All of it is sealed by keys that the server never has.
import {
  DataPacket,
  type SessionDescription as Description,
  SessionDescription,
  type SignalResponse,
  SignalTarget,
  type TrackInfo,
  TrackType,
  TrickleRequest,
} from '@livekit/protocol'
import {
  MediaStream,
  type MediaStreamTrack,
  type RTCDataChannel,
  RTCPeerConnection,
  RTCRtpCodecParameters,
  type RTCRtpSender,
  type RTCRtpTransceiver,
  type RtpPacket,
  useAbsSendTime,
  useSdesMid,
  useTransportWideCC,
} from 'werift'

type Message = SignalResponse['message']
/** Says something to the device. */
export type Tell = (message: Message) => void

/** A microphone, camera or shared screen on its way through the relay. */
export type Track = {
  info: TrackInfo
  kind: 'audio' | 'video'
  /** The lines that it goes out on. */
  out: Set<RTCRtpSender>
  /** A newcomer sees nothing before the next whole picture. */
  askPicture: () => void
}

// At a broken packet the library throws where nobody catches it: one device would end the server for everybody.
process.on('unhandledRejection', error => {
  if (!(error instanceof Error && /[\\/]werift[\\/]/.test(error.stack ?? ''))) throw error
})

const mostAnnounced = 10

const feedback = ['nack', 'nack pli', 'ccm fir', 'goog-remb', 'transport-cc'].map(each => {
  const [type, parameter] = each.split(' ')
  return { type: type!, parameter }
})

const openLine = () =>
  new RTCPeerConnection({
    codecs: {
      audio: [
        new RTCRtpCodecParameters({
          mimeType: 'audio/opus',
          clockRate: 48_000,
          channels: 2,
          payloadType: 111,
          parameters: 'minptime=10;useinbandfec=1',
        }),
      ],
      video: [
        new RTCRtpCodecParameters({
          mimeType: 'video/VP8',
          clockRate: 90_000,
          payloadType: 96,
          rtcpFeedback: feedback,
        }),
      ],
    },
    headerExtensions: {
      audio: [useSdesMid(), useTransportWideCC()],
      video: [useSdesMid(), useAbsSendTime(), useTransportWideCC()],
    },
    iceServers: [],
    iceUseIpv6: false,
    iceAdditionalHostAddresses: ['127.0.0.1'],
    bundlePolicy: 'max-bundle',
  })

function trickle(line: RTCPeerConnection, target: SignalTarget, tell: Tell) {
  line.onIceCandidate.subscribe(candidate => {
    if (!candidate) return
    const candidateInit = JSON.stringify(candidate.toJSON())
    tell({ case: 'trickle', value: new TrickleRequest({ candidateInit, target }) })
  })
}

const sectionsOf = (sdp: string) => sdp.split(/^(?=m=)/m)
const isIdle = (section: string) => /^a=inactive/m.test(section)

/** A copy, since each line numbers packets anew. The sender's extensions would make a newcomer drop the picture. */
function copyOf(packet: RtpPacket): RtpPacket {
  const copy = packet.clone()
  Object.assign(copy.header, { extension: false, extensions: [], padding: false, paddingSize: 0 })
  return copy
}

/** How much of what was sent gets here, from gaps in the packets' numbers. */
function countLoss() {
  let last: number | undefined
  let [sent, came] = [0, 0]
  return {
    note({ header: { sequenceNumber } }: RtpPacket) {
      const step = last === undefined ? 1 : (sequenceNumber - last) & 0xffff
      came += 1
      // Others come late, out of turn.
      if (step >= 0x8000) return
      sent += step
      last = sequenceNumber
    },
    /** Since the last time, from 0 to 1; null: nothing came. */
    take(): number | null {
      const loss = came ? Math.max(0, 1 - came / sent) : null
      ;[sent, came] = [0, 0]
      return loss
    },
  }
}

type Room = {
  published: (track: Track) => void
  ended: (track: Track) => void
  said: (packet: DataPacket, lossy: boolean) => void
}

/** What a device publishes. */
export function hearDevice(tell: Tell, room: Room) {
  const line = openLine()
  trickle(line, SignalTarget.PUBLISHER, tell)
  /** Tracks by the device's own id for them, until their media comes. */
  const announced = new Map<string, TrackInfo>()
  /** By the section of the connection's description. */
  const expected = new Map<string, TrackInfo>()
  const running = new Map<string, Track>()
  const losses = new Map<string, ReturnType<typeof countLoss>>()

  function begin(mid: string, media: MediaStreamTrack, { receiver }: RTCRtpTransceiver) {
    const info = expected.get(mid)
    if (!info || running.has(mid)) return
    const track: Track = {
      info,
      kind: media.kind as Track['kind'],
      out: new Set(),
      askPicture: () => {
        if (media.kind === 'video' && media.ssrc) void receiver.sendRtcpPLI(media.ssrc).catch(() => {})
      },
    }
    const loss = countLoss()
    losses.set(mid, loss)
    media.onReceiveRtp.subscribe(packet => {
      loss.note(packet)
      for (const sender of track.out) sender.sendRtp(copyOf(packet)).catch(() => {})
    })
    running.set(mid, track)
    room.published(track)
  }

  line.onRemoteTransceiverAdded.subscribe(transceiver =>
    transceiver.onTrack.subscribe(media => begin(String(transceiver.mid), media, transceiver)),
  )
  line.onDataChannel.subscribe(channel =>
    channel.onMessage.subscribe(bytes => {
      try {
        room.said(DataPacket.fromBinary(new Uint8Array(bytes as Buffer)), channel.label === '_lossy')
      } catch {
        // No packet of this protocol.
      }
    }),
  )

  return {
    line,
    /** The worst of its tracks; null: nothing came. */
    loss() {
      const all = [...losses.values()].map(loss => loss.take()).filter(loss => loss !== null)
      return all.length ? Math.max(...all) : null
    },
    announce(cid: string, info: TrackInfo) {
      announced.set(cid, info)
      // The oldest never came: a device has a microphone, a camera and a screen.
      const [oldest] = announced.keys()
      if (announced.size > mostAnnounced) announced.delete(oldest!)
    },
    async offer({ sdp, id }: Description) {
      const sections = sectionsOf(sdp)
      for (const section of sections) {
        const kind = /^m=(audio|video)/.exec(section)?.[1]
        if (!kind) continue
        const mid = /^a=mid:(\S+)/m.exec(section)?.[1] ?? ''
        const cid = /^a=msid:\S+ (\S+)/m.exec(section)?.[1] ?? ''
        const track = running.get(mid)
        if (isIdle(section)) {
          if (!track) continue
          running.delete(mid)
          losses.delete(mid)
          expected.delete(mid)
          room.ended(track)
        } else if (!expected.has(mid)) {
          // A track that is published again goes by another id here.
          const alike = [...announced].find(
            ([, { type }]) => (type === TrackType.VIDEO) === (kind === 'video'),
          )
          const next = announced.has(cid) ? cid : alike?.[0]
          if (next === undefined) continue
          expected.set(mid, announced.get(next)!)
          announced.delete(next)
        }
      }
      // Told of an idle section, the library would close the line that all sections share.
      const open = sdp.replace(/^a=inactive/gm, 'a=sendonly')
      await line.setRemoteDescription({ type: 'offer', sdp: open })
      await line.setLocalDescription(await line.createAnswer())
      const answer = sectionsOf(line.localDescription!.sdp).map((section, at) => {
        const shown = section.replace(/^m=(\w+) \d+ /, 'm=$1 9 ')
        return isIdle(sections[at] ?? '') ? shown.replace(/^a=recvonly/m, 'a=inactive') : shown
      })
      tell({ case: 'answer', value: new SessionDescription({ type: 'answer', sdp: answer.join(''), id }) })
    },
  }
}

/** What the others publish. */
export function speakToDevice(tell: Tell) {
  const line = openLine()
  trickle(line, SignalTarget.SUBSCRIBER, tell)
  const reliable = line.createDataChannel('_reliable', { ordered: true })
  const lossy = line.createDataChannel('_lossy', { ordered: false, maxRetransmits: 0 })
  const sent = new Map<Track, RTCRtpTransceiver>()
  let offers = 0
  let waiting = false
  let changed = false

  /** One offer at a time: the next follows the answer. */
  async function offer() {
    changed = true
    if (waiting) return
    waiting = true
    // Several tracks come at once.
    await new Promise(resolve => setTimeout(resolve, 30))
    changed = false
    await line.setLocalDescription(await line.createOffer())
    const sdp = line.localDescription!.sdp.replace(/^m=(\w+) 0 /gm, 'm=$1 9 ')
    tell({ case: 'offer', value: new SessionDescription({ type: 'offer', sdp, id: ++offers }) })
  }
  // The line may close meanwhile.
  const renew = () => void offer().catch(() => {})

  return {
    line,
    start: renew,
    async answer({ sdp }: Description) {
      await line.setRemoteDescription({ type: 'answer', sdp })
      waiting = false
      for (const track of sent.keys()) track.askPicture()
      if (changed) renew()
    },
    take(participant: string, track: Track) {
      const streams = [new MediaStream({ id: `${participant}|${track.info.sid}` })]
      const transceiver = line.addTransceiver(track.kind, { direction: 'sendonly', streams })
      transceiver.sender.onPictureLossIndication.subscribe(track.askPicture)
      track.out.add(transceiver.sender)
      sent.set(track, transceiver)
      renew()
    },
    drop(track: Track) {
      const transceiver = sent.get(track)
      if (!transceiver) return
      sent.delete(track)
      track.out.delete(transceiver.sender)
      transceiver.setDirection('inactive')
      // Or the library may give a picture's section to the next sound, and no browser answers that.
      transceiver.usedForSender = true
      renew()
    },
    say(bytes: Buffer, isLossy: boolean) {
      const channel: RTCDataChannel = isLossy ? lossy : reliable
      if (channel.readyState === 'open') channel.send(bytes)
    },
    close() {
      for (const [track, { sender }] of sent) track.out.delete(sender)
      return line.close()
    },
  }
}
