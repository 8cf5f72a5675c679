/**
 * Turns a recorded clip into the bytes of a one-channel, 16-bit WAV file: the clip is decoded, its
 * channels are averaged into one, and header and samples are written into a single buffer. The
 * size limit is checked before decoding, the limit in seconds after it, because the duration is
 * known only from decoded audio. The audio context is closed on success and on failure, so a
 * caller that passes its own can't go on using it.
 */
const LARGEST_RECORDING = 25 * 1024 * 1024 // bytes
const LONGEST_RECORDING = 120 // seconds

/** The recording as the system's speech recognition takes it. */
export async function nativeSpeechWav(recording: Blob, context = new AudioContext()): Promise<Uint8Array> {
  try {
    if (recording.size > LARGEST_RECORDING) throw new Error('This recording is too large. Try a shorter message.')
    const audio = await context.decodeAudioData(await recording.arrayBuffer())
    if (audio.duration > LONGEST_RECORDING) {
      throw new Error('On-device recordings can be up to two minutes. Try a shorter message.')
    }
    const channels = Array.from({ length: audio.numberOfChannels }, (_, channel) => audio.getChannelData(channel))
    return pcmWav(mono(channels, audio.length), audio.sampleRate)
  } finally {
    await context.close()
  }
}

/**
 * Dividing by the number of channels keeps full-scale input in range: 1 and 0.5 give 0.75. A
 * channel that ends early counts as 0 from there on.
 */
export const mono = (channels: readonly Float32Array[], length: number): Float32Array =>
  Float32Array.from(
    { length },
    (_, index) => channels.reduce((sum, samples) => sum + (samples[index] ?? 0), 0) / channels.length,
  )

const HEADER = 44
const SAMPLE = 2 // bytes

/** A WAV file with one channel of 16 bits. */
export function pcmWav(samples: Float32Array, sampleRate: number): Uint8Array {
  const wav = new Uint8Array(HEADER + SAMPLE * samples.length)
  const view = new DataView(wav.buffer)
  const write = (offset: number, ...fields: [text: string, ...numbers: number[]]) => {
    const [text, ...numbers] = fields
    wav.set(new TextEncoder().encode(text), offset)
    // Little-endian, straight after the text: 'WAVEfmt ' at 8 is 8 bytes long, so its number lands
    // at 16.
    for (const [index, value] of numbers.entries()) view.setUint32(offset + text.length + 4 * index, value, true)
  }
  // The RIFF size leaves out its own first 8 bytes, so a file without samples says 36.
  write(0, 'RIFF', wav.length - 8)
  write(8, 'WAVEfmt ', 16)
  view.setUint16(20, 1, true) // PCM
  view.setUint16(22, 1, true) // channels
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * SAMPLE, true)
  view.setUint16(32, SAMPLE, true)
  view.setUint16(34, 8 * SAMPLE, true)
  write(36, 'data', SAMPLE * samples.length)
  for (const [index, sample] of samples.entries()) {
    // Without the clamp, `setInt16` would wrap loud samples round to the other sign.
    const clamped = Math.min(1, Math.max(-1, sample))
    // The negative side reaches one step further: -1 becomes -32768, 1 becomes 32767.
    view.setInt16(HEADER + SAMPLE * index, Math.round(clamped * (clamped < 0 ? 32_768 : 32_767)), true)
  }
  return wav
}
