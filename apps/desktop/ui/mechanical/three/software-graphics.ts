let isSoftware: boolean | undefined

/** Whether 3D is drawn without a graphics card: then every pixel counts, and smooth edges cost as much again. */
export function hasSoftwareGraphics(): boolean {
  isSoftware ??= /swiftshader|llvmpipe|softpipe|basic render|software/i.test(rendererName())
  return isSoftware
}

function rendererName(): string {
  const context = document.createElement('canvas').getContext('webgl2')
  if (!context) return ''
  const info = context.getExtension('WEBGL_debug_renderer_info')
  const name = String(context.getParameter(info?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER))
  context.getExtension('WEBGL_lose_context')?.loseContext() // browsers keep few of them
  return name
}
