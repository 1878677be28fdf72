/*
 * Works out from the import lines of a project's Python files which packages have to be installed.
 * Each imported name is cut down to its top module, then dropped if Python brings it along or the
 * project has a file or folder of that name. What is left is translated where the package is
 * called otherwise than its module, and sorted.
 */
import { listed } from '#rules/phrases'
import { textOf } from '#rules/text'

/** What Python brings along. */
const included = new Set(
  listed(
    `__future__, abc, aifc, argparse, array, ast, asynchat, asyncio, asyncore, atexit, audioop, base64, bdb, binascii, bisect,
    builtins, bz2, calendar, cgi, cgitb, chunk, cmath, cmd, code, codecs, codeop, collections, colorsys, compileall, concurrent,
    configparser, contextlib, contextvars, copy, copyreg, cProfile, crypt, csv, ctypes, curses, dataclasses, datetime, dbm,
    decimal, difflib, dis, distutils, doctest, email, encodings, ensurepip, enum, errno, faulthandler, fcntl, filecmp, fileinput,
    fnmatch, fractions, ftplib, functools, gc, getopt, getpass, gettext, glob, graphlib, grp, gzip, hashlib, heapq, hmac, html,
    http, idlelib, imaplib, imghdr, imp, importlib, inspect, io, ipaddress, itertools, json, keyword, lib2to3, linecache, locale,
    logging, lzma, mailbox, mailcap, marshal, math, mimetypes, mmap, modulefinder, msilib, msvcrt, multiprocessing, netrc, nis,
    nntplib, numbers, opcode, operator, optparse, os, ossaudiodev, pathlib, pdb, pickle, pickletools, pipes, pkgutil, platform,
    plistlib, poplib, posix, pprint, profile, pstats, pty, pwd, py_compile, pyclbr, pydoc, pyexpat, queue, quopri, random, re,
    readline, reprlib, resource, rlcompleter, runpy, sched, secrets, select, selectors, shelve, shlex, shutil, signal, site, smtpd,
    smtplib, sndhdr, socket, socketserver, spwd, sqlite3, ssl, stat, statistics, string, stringprep, struct, subprocess, sunau,
    symtable, sys, sysconfig, syslog, tabnanny, tarfile, telnetlib, tempfile, termios, textwrap, threading, time, timeit, tkinter,
    token, tokenize, tomllib, trace, traceback, tracemalloc, tty, turtle, types, typing, unicodedata, unittest, urllib, uu, uuid,
    venv, warnings, wave, weakref, webbrowser, winreg, winsound, wsgiref, xdrlib, xml, xmlrpc, zipapp, zipfile, zipimport, zlib,
    zoneinfo`,
  ),
)

/** Packages that are called otherwise than what is imported of them. */
const packages: Readonly<Record<string, string>> = {
  PIL: 'pillow',
  bs4: 'beautifulsoup4',
  cv2: 'opencv-python',
  discord: 'discord.py',
  docx: 'python-docx',
  dotenv: 'python-dotenv',
  serial: 'pyserial',
  sklearn: 'scikit-learn',
  telegram: 'python-telegram-bot',
  yaml: 'pyyaml',
}

/**
 * The first group holds the whole list after "import", the second the one module after "from".
 * Leading blanks are allowed, so imports inside a function or a try block are found too. Spaces
 * and tabs are spelled out because \s would let a match run on into the next line.
 */
const taken = /^[ \t]*(?:import[ \t]+([\w., \t]+)|from[ \t]+([\w.]+)[ \t]+import\b)/gm

/** What has to be installed for the project's code, as far as its imports say. */
export function pythonPackages(files: Readonly<Record<string, string>>): string[] {
  const paths = Object.keys(files)
  // Any part of any path will do: app/utils/text.py makes "app", "utils" and "text" the project's
  // own.
  const isOwn = (name: string) =>
    paths.some((path) => path.split('/').some((part) => part === name || part === `${name}.py`))
  // "import numpy as np, os.path" is split at the comma and then cut at the first dot or blank,
  // which leaves "numpy" and "os". A relative "from .models import x" leaves an empty name, which
  // is filtered out below.
  const names = paths
    .filter((path) => /\.py$/i.test(path))
    .flatMap((path) => Array.from(textOf(files[path]).matchAll(taken), ([, list, one]) => one ?? list!))
    .flatMap((list) => list.split(','))
    .map((name) => name.trim().split(/[.\s]/, 1)[0]!)
  // The filters have to come before the renaming, since both the included modules and the
  // project's files go by import names. So "cv2", "os" and "yaml" end as opencv-python and pyyaml.
  return [...new Set(names)]
    .filter((name) => name && !included.has(name) && !isOwn(name))
    .map((name) => packages[name] ?? name)
    .sort()
}
