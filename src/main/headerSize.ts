/** In bytes. To a server on 127.0.0.1, browsers send the cookies of all others there, up to 180 of 4 kB. */
export const maxHeaderSize = 1024 * 1024
