// Runs on the web page of a shared project, where the page of the application isn't: it lets visitors turn the boards that
// otherwise could only be downloaded. What draws them is large, and comes when somebody asks for it.

for (const link of document.querySelectorAll<HTMLAnchorElement>('a[data-model]')) {
  const button = document.createElement('button')
  button.textContent = 'Show in 3D'
  button.onclick = () => void open(link, button)
  link.before(button, ' ')
}

async function open(link: HTMLAnchorElement, button: HTMLButtonElement): Promise<void> {
  const place = document.createElement('div')
  place.className = 'model'
  button.onclick = null
  button.ariaDisabled = 'true' // really disabled, it would lose the focus
  button.textContent = 'Opening the 3D model…'
  try {
    const [answer, { showModel }] = await Promise.all([fetch(link.href), import('./show-model.ts')])
    if (!answer.ok) throw new Error('This page has changed. Load it again.')
    const file = await answer.arrayBuffer()
    const hasFocus = document.activeElement === button
    button.replaceWith(place)
    await showModel(file, place)
    if (hasFocus) place.querySelector('canvas')?.focus({ preventScroll: true })
  } catch (error) {
    const message = document.createElement('span')
    message.role = 'alert'
    message.textContent = error instanceof Error ? error.message : String(error)
    place.remove()
    button.remove()
    link.before(message, ' ')
  }
}

export {} // its names are its own
