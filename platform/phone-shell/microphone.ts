// The simulated phone's microphone: that of the desktop, or a quiet tone where it has none.

export function offerMicrophone() {
  const { mediaDevices } = navigator
  if (!mediaDevices) return
  const ask = mediaDevices.getUserMedia.bind(mediaDevices)
  mediaDevices.getUserMedia = async (wishes) => {
    try {
      return await ask(wishes)
    } catch (error) {
      if (wishes?.video || (error as Error).name !== 'NotFoundError') throw error
      return tone()
    }
  }
}

function tone(): MediaStream {
  const audio = new AudioContext()
  const [source, volume, output] = [
    audio.createOscillator(),
    audio.createGain(),
    audio.createMediaStreamDestination(),
  ]
  volume.gain.value = 0.1
  source.connect(volume).connect(output)
  source.start()
  return output.stream
}
