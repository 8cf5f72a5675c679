const KB = 1024
const MB = KB * KB

/** The size of a file: "512 B", "1.5 KB", "1.0 MB". */
export const formatFileSize = (bytes: number): string => sizeText(bytes, 1)

/** How much of a download is there, in whole kilobytes: a decimal would flicker. */
export const formatBytes = (bytes: number): string => sizeText(bytes, 0)

function sizeText(bytes: number, kilobyteDecimals: number): string {
  if (bytes < KB) return `${bytes} B`
  return bytes < MB ? `${(bytes / KB).toFixed(kilobyteDecimals)} KB` : `${(bytes / MB).toFixed(1)} MB`
}
