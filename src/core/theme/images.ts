/** Addresses of the manager's own pictures, which the build copies beside the page. */
export const logoUrl = `${import.meta.env.BASE_URL}logo.svg`
export const applicationIconUrl = `${import.meta.env.BASE_URL}favicon.ico`
